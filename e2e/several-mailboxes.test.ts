/*
 * Sets up four mailboxes on one mail server, three of them through a relay, and cuts that relay to
 * see how the app reports it. The first mailbox has to go on receiving and archiving mail, while
 * the other three share a single notice.
 */
import { expect, inject, onTestFinished, test } from 'vitest'
import { addMailbox } from './add-mailbox.ts'
import { launch } from './desktop.ts'
import { deliver } from './servers/dovecot.ts'
import { startRelay } from './servers/relay.ts'
import { startSmtp } from './servers/smtp.ts'

const dovecot = inject('dovecot')

test('mailboxes that are down say so in one notice, and leave the work in the others alone', async () => {
  const { password } = dovecot
  const address = (name: string) => `${name}.${process.pid}@mail.test`
  const relay = await startRelay(dovecot.imapsPort)
  const smtp = await startSmtp({ password })
  const { page, desktop, close } = await launch()
  onTestFinished(async () => {
    await close()
    relay.stop()
    await smtp.stop()
  })
  // Only home reaches the server directly, so stopping the relay takes down the other three at
  // once.
  const ports = { home: dovecot.imapsPort, club: relay.port, work: relay.port, school: relay.port }
  for (const [name, port] of Object.entries(ports)) {
    await addMailbox(page, { email: address(name), displayName: 'Me', dovecot, smtp, imapPort: port })
  }
  const arrive = (subject: string) =>
    deliver(dovecot, address('home'), `From: ann@mail.test\r\nSubject: ${subject}\r\n\r\nHi`)
  arrive('Picnic')
  await page.reload()
  await page.getByText('Picnic').waitFor()
  const refresh = page.getByRole('button', { name: 'Refresh' })
  const notices = page.locator('[data-toasts] > *')
  // The first refresh must be over before the relay stops, or it could run into the outage itself.
  await refresh.locator('.animate-spin').waitFor({ state: 'detached' })
  relay.stop()

  // Waking up with Settings open brings the mail, and no complaint about a network that may be just coming back.
  await page.getByRole('button', { name: 'Settings' }).click()
  // Concert arrives behind the open Settings dialog, so the wait below asks for it to be attached,
  // not visible.
  arrive('Concert')
  await desktop.act('resume')
  await page.getByText('Concert').waitFor({ state: 'attached' })
  expect(await notices.count()).toBe(0)
  await page.keyboard.press('Escape')

  await page.getByText('Picnic').click()
  await page.getByRole('button', { name: 'Archive (E)' }).click()
  await refresh.click()
  // Each lookahead finds its mailbox anywhere in the text, so their order doesn't matter, and the
  // s flag lets the dots cross line breaks.
  await expect
    .poll(() => notices.allTextContents())
    .toEqual(['ArchivedUndo', expect.stringMatching(/^(?=.*club\.)(?=.*work\.)(?=.*school\.)/s)])
})
