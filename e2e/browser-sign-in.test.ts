import { afterAll, afterEach, beforeAll, expect, test } from 'vitest'
import { type Launched, launch, waitFor } from './desktop.ts'
import { type GmailServer, startGmail } from './servers/gmail.ts'
import { type IdentityProvider, startIdentityProvider } from './servers/identity-provider.ts'
import { namesEnvironment, routeNames } from './servers/names.ts'

const email = 'ann.lee@gmail.com'

let provider: IdentityProvider
let gmail: GmailServer
let program: Launched
beforeAll(async () => {
  provider = await startIdentityProvider({ email, name: 'Ann Lee' })
  gmail = await startGmail(provider.ownerOf)
  // The test is the user's browser.
  routeNames(provider.names)
})
afterEach(() => program.close())
afterAll(() => Promise.all([provider.stop(), gmail.stop()]))

test('a Gmail user signs in in the browser, cancels once, and signs in again later', async () => {
  gmail.mailbox(email).add('From: Ben <ben@mail.test>\r\nSubject: Lunch?\r\nMessage-ID: <1@mail.test>\r\n\r\nAt noon?')
  program = await launch({
    env: { ...namesEnvironment({ ...provider.names, ...gmail.names }), GOOGLE_OAUTH_CLIENT_ID: 'a-client' }
  })
  const { page, desktop } = program
  const press = (name: string) => page.getByRole('button', { name, exact: true }).click()
  const signInPage = async (visit: number) => waitFor('the sign-in page', () => desktop.opened.at(visit) ?? undefined)
  const signIn = async (visit: number) => (await fetch(await signInPage(visit))).text()

  await page.getByRole('button', { name: 'Add account' }).first().click()
  await press('Gmail')
  await press('Continue with Google')
  await signInPage(0)
  await press('Cancel sign-in')
  await page.getByRole('alert').filter({ hasText: 'Sign-in was cancelled.' }).waitFor()
  await press('Continue with Google')
  await signIn(1)
  await page.getByText(`Connected ${email}`).waitFor()
  await page.getByText('Lunch?').waitFor()

  gmail.mailbox(email).createLabel('Holidays')
  await press('Settings')
  await press(`More options for ${email}`)
  await page.getByRole('menuitem', { name: 'Reconnect' }).click()
  await signIn(2)
  await page.getByText(`Reconnected ${email}`).waitFor()
  expect((await page.evaluate(() => pelliwick?.accounts.list()))?.length).toBe(1)
})
