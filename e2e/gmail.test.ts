import { afterEach, onTestFinished, test } from 'vitest'
import { type Launched, launch, waitFor } from './desktop.ts'
import { startGmail } from './servers/gmail.ts'
import { startIdentityProvider } from './servers/identity-provider.ts'
import { namesEnvironment, routeNames } from './servers/names.ts'

let program: Launched
afterEach(() => program.close())

test('a Gmail mailbox and its list follow each other', async () => {
  const email = 'ann.lee@gmail.com'
  const identity = await startIdentityProvider({ email })
  const gmail = await startGmail(identity.ownerOf)
  onTestFinished(async () => void (await Promise.all([identity.stop(), gmail.stop()])))
  routeNames(identity.names)
  const mailbox = gmail.mailbox(email)
  const work = mailbox.createLabel('Work')
  const receive = (subject: string) =>
    mailbox.add(
      `From: Ben <ben@gmail.com>\r\nTo: ${email}\r\nSubject: ${subject}\r\nMessage-ID: <${subject}@mail.test>\r\n\r\nHi`
    )
  const lunch = receive('Lunch')
  const invoice = receive('Invoice')
  const trip = receive('Trip')
  const parking = receive('Parking')
  program = await launch({
    env: { ...namesEnvironment({ ...identity.names, ...gmail.names }), GOOGLE_OAUTH_CLIENT_ID: 'ours' }
  })
  const { page, desktop } = program
  const connected = page.evaluate(() => pelliwick?.accounts.connectOAuth({ provider: 'gmail' }))
  await fetch(await waitFor('the sign-in page', () => desktop.opened[0]))
  await connected
  await page.reload()
  const row = (subject: string) => page.getByText(subject, { exact: true }).first()
  await row('Lunch').waitFor()

  // What the user does on the phone.
  mailbox.changeLabels(parking, { addLabelIds: ['TRASH'], removeLabelIds: ['INBOX'] })
  mailbox.changeLabels(trip, { addLabelIds: ['STARRED'] })
  await page.getByRole('button', { name: 'Refresh' }).click()
  await row('Parking').waitFor({ state: 'detached' })
  await page.getByRole('img', { name: 'Starred' }).waitFor()

  // What the user does here.
  const choose = async (subject: string, ...items: readonly string[]) => {
    await row(subject).click({ button: 'right' })
    for (const name of items) await page.getByRole('menuitem', { name, exact: true }).click()
    await row(subject).waitFor({ state: 'detached' })
  }
  await choose('Invoice', 'Archive')
  await choose('Lunch', 'Move to…', 'Work')

  // Moves reach the server when they can no longer be undone.
  const labels = (id: string) => [...(mailbox.messages.get(id)?.labels ?? [])].join()
  await waitFor('the moves', () => labels(invoice) === '' && labels(lunch) === work)
})
