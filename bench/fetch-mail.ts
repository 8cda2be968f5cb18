/*
 * Compares the program's own mail services with bare ImapFlow and the parser, on speed and on how
 * long they block the process. Both sides talk to the same Dovecot server. The program's side
 * starts a back end with one account in each round and sends it the requests for syncing and for
 * older mail. The libraries' side opens a plain connection, and for the speed test parses each
 * source in turn.
 */
import { ImapFlow } from 'imapflow'
import { type Dovecot, deliver } from '../e2e/servers/dovecot.ts'
import { startMailBackEnd, testAccount } from '../e2e/servers/mailbox.ts'
import { parseSource } from '../src/main/mail/message/parse-source.ts'
import { compare } from './compare.ts'
import { hostileMail } from './mail.ts'
import { longestPause } from './measure.ts'

const PAGE = 50

/** The main process's mail services, run in this one. The user's inbox holds at least so many mails and a page. */
export async function benchFetching(dovecot: Dovecot, user: string, count: number): Promise<void> {
  await compare({
    what: `First sync and ${count} older mails`,
    unit: 's',
    timesLibraries: 1,
    program: () => fetchByProgram(dovecot, user, count),
    libraries: () => fetchByLibraries(dovecot, user, count)
  })
  await compare({
    what: `Main process’s longest pause for ${PAGE} new mails`,
    unit: 'ms',
    bar: 50,
    program: () => pauseWhileSyncing(dovecot, user)
  })
  // A user apart from the one above, to whom only this mail is delivered here, so that it is
  // message 1 of the inbox.
  const target = `target.${user}`
  deliver(dovecot, target, hostileMail())
  await compare({
    what: 'Main process’s longest pause for a hostile mail of 25 MB',
    unit: 'ms',
    bar: 50,
    rounds: 3,
    program: () => pauseWhileSyncing(dovecot, target),
    libraries: () => pauseWhileDownloading(dovecot, target)
  })
}

/** Without any parsing: the library joins a message's bytes in one go. */
async function pauseWhileDownloading(dovecot: Dovecot, username: string): Promise<number> {
  const client = clientFor(dovecot, username)
  await client.connect()
  await client.mailboxOpen('INBOX')
  // Connecting and opening the inbox are done before the measuring starts. The logout follows even
  // if the download fails.
  return longestPause(() => client.fetchOne('1', { source: true })).finally(() => client.logout())
}

function clientFor({ host, imapsPort, password }: Dovecot, user: string): ImapFlow {
  return new ImapFlow({ host, port: imapsPort, secure: true, auth: { user, pass: password }, logger: false })
}

async function pauseWhileSyncing(dovecot: Dovecot, username: string): Promise<number> {
  const { place, request, stop } = startAccount(dovecot, username)
  return longestPause(() => request('mail:sync', { ...place, limit: PAGE })).finally(stop)
}

/**
 * Each call starts a back end of its own, which the caller has to stop.
 */
function startAccount(dovecot: Dovecot, username: string) {
  const backEnd = startMailBackEnd()
  const account = testAccount(dovecot, { username })
  backEnd.services.accounts.save(account, dovecot.password)
  return { ...backEnd, place: { accountId: account.id, folder: 'INBOX' } }
}

/** Seconds for the first sync and a run through so many older mails. */
async function fetchByProgram(dovecot: Dovecot, username: string, count: number): Promise<number> {
  const { place, request, stop } = startAccount(dovecot, username)
  const start = performance.now()
  const { uidValidity, messages } = await request('mail:sync', { ...place, limit: PAGE })
  // Older mail is asked for from the first message of the sync downwards.
  let beforeUid = messages[0]?.uid ?? 0
  // Goes in whole pages: 2000 mails take 40 requests, and 120 would take three. The oldest uid of
  // each answer is the bound for the next request, so the requests cannot run side by side.
  for (let fetched = 0; fetched < count; fetched += PAGE) {
    beforeUid = (await request('mail:fetch-older', { ...place, uidValidity, beforeUid, limit: PAGE })).oldestUid
  }
  const seconds = (performance.now() - start) / 1000
  await stop()
  return seconds
}

/** Seconds that the libraries alone take to fetch and parse the same mails, the parser set as the program sets it. */
async function fetchByLibraries(dovecot: Dovecot, username: string, count: number): Promise<number> {
  const client = clientFor(dovecot, username)
  const start = performance.now()
  await client.connect()
  const { exists } = await client.mailboxOpen('INBOX')
  // These are sequence numbers, not uids. With 50,000 mails and a count of 2000 the range is
  // 47951:*, which is 2050 mails: the first page and the older ones. With fewer mails than that it
  // would start below 1.
  for await (const { source } of client.fetch(`${exists - count - PAGE + 1}:*`, { source: true, flags: true })) {
    if (source) await parseSource(source)
  }
  const seconds = (performance.now() - start) / 1000
  await client.logout()
  return seconds
}
