import { expect, onTestFinished, test } from 'vitest'
import { launch, waitFor } from './desktop.ts'
import { startGmail } from './servers/gmail.ts'
import { startIdentityProvider } from './servers/identity-provider.ts'
import { namesEnvironment, routeNames } from './servers/names.ts'

const ME = 'ann.lee@gmail.com'
const BEN = 'ben@gmail.com'

test('the dashboard agrees with a Gmail mailbox, whichever of its labels were opened', async () => {
  const identity = await startIdentityProvider({ email: ME })
  const gmail = await startGmail(identity.ownerOf)
  routeNames(identity.names)
  const names = namesEnvironment({ ...identity.names, ...gmail.names })
  const program = await launch({ env: { ...names, GOOGLE_OAUTH_CLIENT_ID: 'ours' } })
  onTestFinished(async () => void (await Promise.all([program.close(), identity.stop(), gmail.stop()])))
  const { page, desktop } = program
  const button = (name: string | RegExp) => page.getByRole('button', { name, exact: true }).first()

  const mailbox = gmail.mailbox(ME)
  const add = (subject: string, from: string, labels: readonly string[], receivedAt = Date.now()) => {
    const date = new Date(receivedAt).toUTCString()
    const headers = [`From: ${from}`, `To: ${from === ME ? BEN : ME}`, `Subject: ${subject}`, `Date: ${date}`]
    mailbox.add(`${headers.join('\r\n')}\r\n\r\nHi`, { labels, receivedAt })
  }
  const work = mailbox.createLabel('Work')
  add('Lunch', BEN, ['INBOX', work])
  add('Invoice', BEN, [work], Date.now() - 10 * 86_400_000)
  add('Offer', ME, ['SENT', work])
  add('Unfinished', ME, ['DRAFT', work])

  await button('Dashboard').click()
  await button('Connect a mailbox').waitFor()
  const connected = page.evaluate(() => pelliwick?.accounts.connectOAuth({ provider: 'gmail' }))
  await fetch(await waitFor('the sign-in page', () => desktop.opened[0]))
  await connected
  await page.reload()

  await button(/^Show sidebar/).click()
  await button(/^Gmail/).click()
  await button('Labels').click()
  await button('Work').click()
  await page.getByText('Offer', { exact: true }).waitFor()
  await button('Dashboard').click()
  await button(/^2 Emails received 1 sent/).waitFor()
  await button('7 days').click()
  await button(/^1 Emails received 1 sent/).waitFor()

  await page.getByText('All caught up').waitFor()
  add('Parking', BEN, ['INBOX', 'UNREAD'])
  await button('Refresh').click()
  await button(/^1 unread Primary conversation/).click()
  await expect.poll(() => page.getByTestId('mail-row').count()).toBe(1)
})
