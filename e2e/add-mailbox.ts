import type { Page } from 'playwright-core'
import type { Dovecot } from './servers/dovecot.ts'
import type { Smtp } from './servers/smtp.ts'

interface Mailbox {
  readonly email: string
  readonly displayName?: string
  readonly dovecot: Dovecot
  readonly smtp: Pick<Smtp, 'host' | 'port'>
  /** Of a relay or proxy that stands before the server. */
  readonly imapPort?: number
}

/** Adds an account behind the page's back: the page learns of it when it is loaded anew. */
export async function addMailbox(
  page: Page,
  { dovecot, smtp, imapPort = dovecot.imapsPort, ...names }: Mailbox
): Promise<void> {
  await page.evaluate((input) => pelliwick?.accounts.add(input), {
    ...names,
    password: dovecot.password,
    provider: 'imap' as const,
    imap: { host: dovecot.host, port: imapPort, secure: true },
    smtp: { host: smtp.host, port: smtp.port, secure: false }
  })
}
