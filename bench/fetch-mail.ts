import { ImapFlow } from 'imapflow'
import { simpleParser } from 'mailparser'
import type { Dovecot } from '../e2e/servers/dovecot.ts'
import { startMailBackEnd, testAccount } from '../e2e/servers/mailbox.ts'

const PAGE = 50

/** Seconds for the first sync and a run through so many older mails, by the main process's mail services. */
export async function fetchByProgram(dovecot: Dovecot, username: string, count: number): Promise<number> {
  const { services, request, stop } = startMailBackEnd()
  const account = testAccount(dovecot, { username })
  services.accounts.save(account, dovecot.password)
  const start = performance.now()
  const place = { accountId: account.id, folder: 'INBOX' }
  const { uidValidity, messages } = await request('mail:sync', { ...place, limit: PAGE })
  let beforeUid = messages[0]?.uid ?? 0
  for (let fetched = 0; fetched < count; fetched += PAGE) {
    beforeUid = (await request('mail:fetch-older', { ...place, uidValidity, beforeUid, limit: PAGE })).oldestUid
  }
  const seconds = (performance.now() - start) / 1000
  await stop()
  return seconds
}

/**
 * Seconds that the libraries alone take to fetch and parse the same mails. As they come, they also make text of
 * HTML, which the program has to do as well.
 */
export async function fetchByLibraries(dovecot: Dovecot, username: string, count: number): Promise<number> {
  const auth = { user: username, pass: dovecot.password }
  const client = new ImapFlow({ host: dovecot.host, port: dovecot.imapsPort, secure: true, auth, logger: false })
  const start = performance.now()
  await client.connect()
  const { exists } = await client.mailboxOpen('INBOX')
  for await (const { source } of client.fetch(`${exists - count - PAGE + 1}:*`, { source: true, flags: true })) {
    if (source) await simpleParser(source)
  }
  const seconds = (performance.now() - start) / 1000
  await client.logout()
  return seconds
}
