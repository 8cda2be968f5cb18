import { randomBytes } from 'node:crypto'
import { readdirSync } from 'node:fs'
import { join } from 'node:path'
import { expect, inject, onTestFinished, test } from 'vitest'
import { addMailbox } from './add-mailbox.ts'
import { launch } from './desktop.ts'
import { deliver, startDovecot } from './servers/dovecot.ts'
import { startImapProxy } from './servers/imap-proxy.ts'
import { startRelay } from './servers/relay.ts'
import { startSmtp } from './servers/smtp.ts'

const dovecot = inject('dovecot')
const MEGABYTE = 1024 * 1024

test('a first sync on a train, from a server that refuses its newest mail, shows all the others', async () => {
  const { password } = dovecot
  const email = `train.${process.pid}@mail.test`
  for (const [index, megabytes] of [2, 7, 2, 2, 2, 0].entries()) {
    const file = randomBytes(megabytes * MEGABYTE)
      .toString('base64')
      .replace(/.{76}/g, '$&\r\n')
    const headers = `Subject: Photo ${index + 1}\r\nContent-Type: image/jpeg\r\nContent-Transfer-Encoding: base64`
    deliver(dovecot, email, `From: ann@mail.test\r\n${headers}\r\n\r\n${file}\r\n`)
  }
  const proxy = await startImapProxy(dovecot.imapsPort)
  proxy.interfere = (command) => (/FETCH (\S+[:,])?6 .*BODY\.PEEK/.test(command) ? 'NO Damaged' : undefined)
  const relay = await startRelay(proxy.port)
  relay.cutEvery(6 * MEGABYTE)
  const smtp = await startSmtp({ password })
  const { page, close } = await launch()
  onTestFinished(async () => {
    await close()
    relay.stop()
    proxy.stop()
    await smtp.stop()
  })
  await addMailbox(page, { email, displayName: 'Me', dovecot, smtp, imapPort: relay.port })
  await page.reload()
  await expect.poll(() => page.getByTestId('mail-row').count(), { timeout: 80_000 }).toBe(5)
}, 120_000)

test('killed between copying and deleting on a server without MOVE, the next start files no second copy', async () => {
  const old = await startDovecot({ capability: 'IMAP4rev1 LITERAL+ ID' })
  const email = 'killed@mail.test'
  deliver(old, email, 'From: ann@mail.test\r\nSubject: Once\r\n\r\nHi')
  const proxy = await startImapProxy(old.imapsPort)
  const smtp = await startSmtp({ password: old.password })
  let program = await launch()
  onTestFinished(async () => {
    await program.close()
    proxy.stop()
    old.stop()
    await smtp.stop()
  })
  const { page, desktop } = program
  await page.evaluate((input) => pelliwick?.accounts.add(input), {
    ...{ email, password: old.password, provider: 'imap' as const },
    imap: { host: old.host, port: proxy.port, secure: true },
    smtp: { host: smtp.host, port: smtp.port, secure: false }
  })
  await page.reload()
  const copied = Promise.withResolvers<void>()
  proxy.interfere = (command) => {
    if (!/STORE .*Deleted/.test(command)) return undefined
    copied.resolve()
    return new Promise(() => {})
  }
  await page.getByText('Once').first().click()
  await page.keyboard.press('e')
  await copied.promise
  await desktop.kill()
  await desktop.ended()

  proxy.interfere = () => undefined
  program = await launch({ userData: desktop.userData })
  const filesIn = (folder: string) =>
    ['new', 'cur'].flatMap((part) => readdirSync(join(old.folder, 'mail', email, folder, part)))
  await expect.poll(() => filesIn('.'), { timeout: 20_000 }).toEqual([])
  expect(filesIn('.Archive')).toHaveLength(1)
}, 90_000)
