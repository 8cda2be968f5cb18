import { afterAll, afterEach, beforeAll, expect, test } from 'vitest'
import { type Launched, launch, waitFor } from './desktop.ts'
import { type Dovecot, deliver, startDovecot } from './servers/dovecot.ts'
import { type GmailServer, startGmail } from './servers/gmail.ts'
import { type IdentityProvider, startIdentityProvider } from './servers/identity-provider.ts'
import { namesEnvironment, routeNames } from './servers/names.ts'
import { type Smtp, startSmtp } from './servers/smtp.ts'

let provider: IdentityProvider
let gmail: GmailServer
let dovecot: Dovecot & { stop(): void }
let smtp: Smtp
let program: Launched
beforeAll(async () => {
  provider = await startIdentityProvider({ email: '' })
  gmail = await startGmail(provider.ownerOf)
  dovecot = await startDovecot({ tokenInfo: provider.tokenInfo })
  smtp = await startSmtp({ password: dovecot.password, ownerOf: provider.ownerOf })
  // The test is the user's browser.
  routeNames(provider.names)
})
afterEach(() => program.close())
afterAll(async () => {
  dovecot.stop()
  await Promise.all([provider.stop(), gmail.stop(), smtp.stop()])
})

async function start(email: string) {
  provider.user = { email }
  const names = {
    ...provider.names,
    ...gmail.names,
    'outlook.office365.com:993': dovecot.imapsPort,
    'smtp-mail.outlook.com:587': smtp.port
  }
  program = await launch({
    env: { ...namesEnvironment(names), GOOGLE_OAUTH_CLIENT_ID: 'ours', MICROSOFT_OAUTH_CLIENT_ID: 'ours' }
  })
  const { page, desktop } = program
  const signInPage = (visit: number) => waitFor('the sign-in page', () => desktop.opened[visit])
  await page.getByRole('button', { name: 'Add account' }).first().click()
  return {
    page,
    press: (name: string) => page.getByRole('button', { name, exact: true }).click(),
    signInPage,
    signIn: async (visit: number) => void (await fetch(await signInPage(visit)))
  }
}

const mail = (subject: string) =>
  `From: Ben <ben@mail.test>\r\nSubject: ${subject}\r\nMessage-ID: <1@mail.test>\r\n\r\nHi`

test('a Gmail user signs in in the browser at the second try, and again later', async () => {
  const email = 'ann.lee@gmail.com'
  gmail.mailbox(email).add(mail('Lunch?'))
  const { page, press, signInPage, signIn } = await start(email)
  await press('Gmail')
  await press('Continue with Google')
  await signInPage(0)
  await press('Cancel sign-in')
  await page.getByRole('alert').filter({ hasText: 'Sign-in was cancelled.' }).waitFor()
  await press('Continue with Google')
  await signIn(1)
  await page.getByText(`Connected ${email}`).waitFor()
  await page.getByText('Lunch?').waitFor()

  provider.revokeAccessTokens()
  await press('Settings')
  await press(`More options for ${email}`)
  await page.getByRole('menuitem', { name: 'Reconnect' }).click()
  await signIn(2)
  await page.getByText(`Reconnected ${email}`).waitFor()
  expect((await page.evaluate(() => pelliwick?.accounts.list()))?.length).toBe(1)
})

test('an Outlook user is sent to the browser at once', async () => {
  const email = 'ann.lee@outlook.com'
  deliver(dovecot, email, mail('Dinner?'))
  const { page, press, signIn } = await start(email)
  await press('Outlook')
  await signIn(0)
  await page.getByText(`Connected ${email}`).waitFor()
  await page.getByText('Dinner?').waitFor()
})
