import { afterEach, expect, onTestFinished, test } from 'vitest'
import { gmailFolderContains } from '../src/shared/gmail-labels.ts'
import { type Launched, launch, waitFor } from './desktop.ts'
import { type NewGmailMessage, startGmail } from './servers/gmail.ts'
import { startIdentityProvider } from './servers/identity-provider.ts'
import { namesEnvironment, routeNames } from './servers/names.ts'
import { readStore } from './soak/page-store.ts'

let program: Launched
afterEach(() => program.close())

const email = 'ann.lee@gmail.com'
const row = (subject: string) => program.page.getByText(subject, { exact: true }).first()

/** Google with an empty mailbox; `connect` starts the program and signs in to it. */
async function startGoogle() {
  const identity = await startIdentityProvider({ email })
  const gmail = await startGmail(identity.ownerOf)
  onTestFinished(async () => void (await Promise.all([identity.stop(), gmail.stop()])))
  routeNames(identity.names)
  const mailbox = gmail.mailbox(email)
  const receive = (subject: string, message: NewGmailMessage = {}) =>
    mailbox.add(
      `From: Ben <ben@gmail.com>\r\nTo: ${email}\r\nSubject: ${subject}\r\nMessage-ID: <${subject}@mail.test>\r\n\r\nHi`,
      message
    )
  const connect = async () => {
    program = await launch({
      env: { ...namesEnvironment({ ...identity.names, ...gmail.names }), GOOGLE_OAUTH_CLIENT_ID: 'ours' }
    })
    const { page, desktop } = program
    const connected = page.evaluate(() => pelliwick?.accounts.connectOAuth({ provider: 'gmail' }))
    await fetch(await waitFor('the sign-in page', () => desktop.opened[0]))
    await connected
    await page.reload()
    return page
  }
  return { gmail, mailbox, receive, connect }
}

test('a Gmail mailbox and its list follow each other', async () => {
  const { mailbox, receive, connect } = await startGoogle()
  const work = mailbox.createLabel('Work')
  const lunch = receive('Lunch')
  const invoice = receive('Invoice')
  const trip = receive('Trip')
  const parking = receive('Parking')
  const page = await connect()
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
  await page.getByRole('button', { name: /^Show sidebar/ }).click()
  await page.getByRole('navigation').getByRole('button', { name: 'Archive', exact: true }).click()
  await row('Invoice').waitFor()
  expect(await row('Trip').count()).toBe(0)
})

test('letters and new mail get through while Gmail stumbles, older mail comes in and the phone is busy', async () => {
  const { gmail, mailbox, receive, connect } = await startGoogle()
  const start = Date.now() - 60_000
  const ids = Array.from({ length: 5000 }, (_, index) =>
    receive(`Mail${index}`, { labels: ['INBOX'], receivedAt: start - index * 60_000 })
  )
  const refused = ids[1] ?? ''
  mailbox.refuseSource(refused, 400)
  gmail.stumble(20)
  const page = await connect()
  await row('Mail0').waitFor()
  await waitFor('older mail', async () => (await readStore(page)).rows.length > 50, 40_000)

  for (const id of ids.slice(0, 600)) mailbox.changeLabels(id, { addLabelIds: ['STARRED'] })
  for (const id of ids.slice(20, 420)) mailbox.changeLabels(id, { removeLabelIds: ['INBOX'] })
  receive('Fresh')
  await refresh()
  await row('Fresh').waitFor()

  // After a 503 a letter must not go again by itself.
  gmail.stumble(0)
  await page.getByRole('button', { name: /^Compose/ }).click()
  await page.getByRole('combobox', { name: 'To' }).fill(email)
  await page.getByRole('textbox', { name: 'Subject' }).fill('Reminder')
  await page.getByRole('textbox', { name: 'Message body' }).fill('Buy milk.')
  gmail.limitOnce()
  await page.getByRole('button', { name: 'Send', exact: true }).click()
  await waitFor('the letter', () => mailbox.messages.size === 5002)
  await refresh()
  await row('Reminder').waitFor()

  const { rows } = await readStore(page)
  const inbox = rows.filter(({ folder }) => folder === 'INBOX')
  const oldest = Math.min(...inbox.map(({ receivedAt = 0 }) => receivedAt))
  const expected = [...mailbox.messages.values()].filter(
    ({ id, labels, receivedAt }) => id !== refused && receivedAt >= oldest && gmailFolderContains('INBOX', [...labels])
  )
  expect(inbox.map(({ gmailMessageId, flags }) => `${gmailMessageId} ${flags.flagged}`).sort()).toEqual(
    expected.map(({ id, labels }) => `${id} ${labels.has('STARRED')}`).sort()
  )
}, 120_000)

/** Joins no sync that is under way: it may have looked already. */
async function refresh(): Promise<void> {
  const button = program.page.getByRole('button', { name: 'Refresh' })
  await button.locator('.animate-spin').waitFor({ state: 'detached' })
  await button.click()
}
