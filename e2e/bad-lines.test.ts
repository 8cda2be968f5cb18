import { randomBytes } from 'node:crypto'
import { expect, inject, onTestFinished, test } from 'vitest'
import { launch } from './desktop.ts'
import { deliver } from './servers/dovecot.ts'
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
  await page.evaluate((input) => pelliwick?.accounts.add(input), {
    email,
    displayName: 'Me',
    password,
    provider: 'imap' as const,
    imap: { host: dovecot.host, port: relay.port, secure: true },
    smtp: { host: smtp.host, port: smtp.port, secure: false }
  })
  await page.reload()
  await expect.poll(() => page.getByTestId('mail-row').count(), { timeout: 80_000 }).toBe(5)
}, 120_000)
