/*
 * Fills a test mailbox with generated mails, then lets two tasks fetch all of it in turns and
 * prints the median time of each and their ratio. One task drives ImapFlow and mailparser
 * directly; the other goes through the back end's sync and its older pages. Both read the same
 * server and account, so the delivery loop has to finish before the first timed run.
 */
import { ImapFlow } from 'imapflow'
import { simpleParser } from 'mailparser'
import { type Dovecot, deliver, startDovecot } from '../e2e/servers/dovecot.ts'
import { startMailBackEnd, testAccount } from '../e2e/servers/mailbox.ts'
import type { MailAccount } from '../src/shared/mail-account.ts'

// How long a mailbox takes to arrive from a server on this computer: the first sync and every older page,
// beside what the libraries underneath need to fetch and parse the same messages. Before it starts, Node has
// to know the tests' certificate authority, as `npm test` sees to.

const MESSAGES = 2050
const RUNS = 7

const words = 'Some plain words that make a message of the usual length. '
const row =
  '<tr><td style="padding:8px"><p>Hello Robin, this is your weekly news &amp; more. <a href="#">Read on</a></p></td></tr>'

/** A third plain text, a third HTML, a third both. */
function mail(number: number): string {
  const head = [
    `From: Sender ${number % 50} <news${number % 50}@sender.example>`,
    'To: Robin <robin@mail.test>',
    `Subject: =?utf-8?Q?Message_${number}_=E2=9C=93?=`,
    `Message-ID: <${number}@sender.example>`,
    'MIME-Version: 1.0'
  ]
  // Between 10 and 29 repeats, so that sizes differ from mail to mail. The empty string becomes
  // the blank line that ends the headers.
  const text = ['Content-Type: text/plain; charset=utf-8', '', words.repeat(10 + (number % 20))]
  // Base64 in lines of 76 characters, the longest that MIME allows. The rows vary from 20 to 59 by
  // number.
  const html = [
    'Content-Type: text/html; charset=utf-8',
    'Content-Transfer-Encoding: base64',
    '',
    ...(Buffer.from(`<table>${row.repeat(20 + (number % 40))}</table>`)
      .toString('base64')
      .match(/.{1,76}/g) ?? [])
  ]
  // Each part brings its own headers and blank line, so both fit between the boundaries unchanged.
  const both = ['Content-Type: multipart/alternative; boundary=b', '', '--b', ...text, '--b', ...html, '--b--']
  // The remainder picks the kind: mail 3 is text, mail 4 HTML, mail 5 both. The last empty string
  // makes the mail end in a line break.
  return [...head, ...([text, html, both][number % 3] ?? []), ''].join('\r\n')
}

async function withLibraries({ imap, username }: MailAccount, { password }: Dovecot): Promise<void> {
  const client = new ImapFlow({ ...imap, auth: { user: username, pass: password }, logger: false })
  await client.connect()
  await client.mailboxOpen('INBOX')
  const query = { uid: true, flags: true, source: true, internalDate: true }
  // All sources are in memory before the first is parsed, and they are parsed one after another.
  for (const { source } of await client.fetchAll('1:*', query)) if (source) await simpleParser(source)
  await client.logout()
}

/**
 * Reads `backEnd`, which is set further down, so it can run only after that line.
 */
async function withPelliwick({ id: accountId }: MailAccount): Promise<void> {
  const { imap } = backEnd.services
  const { uidValidity, messages } = await imap.sync({ accountId, folder: 'INBOX' })
  // Older pages are asked for from the first synced message downwards, which relies on the sync
  // listing its lowest uid first. An empty answer starts at 1.
  let beforeUid = messages[0]?.uid ?? 1
  // Each page gives the bound for the next. Only its `exhausted` ends the loop, so at least one
  // older page is requested.
  for (let exhausted = false; !exhausted; ) {
    const page = await imap.fetchOlder({ accountId, folder: 'INBOX', uidValidity, beforeUid })
    beforeUid = page.oldestUid
    exhausted = page.exhausted
  }
}

async function timed(task: () => Promise<void>): Promise<number> {
  const start = performance.now()
  await task()
  return performance.now() - start
}

/**
 * Sorts a copy and takes the middle: of 7 times the one at index 3. An even number would give the
 * upper of the two middle ones, an empty list 0.
 */
const median = (times: readonly number[]) => times.toSorted((a, b) => a - b)[Math.floor(times.length / 2)] ?? 0

const dovecot = await startDovecot()
const backEnd = startMailBackEnd()
const account = testAccount(dovecot)
// The sync gets only an account id, so the account and its password have to be stored first.
backEnd.services.accounts.save(account, dovecot.password)
for (let number = 0; number < MESSAGES; number++) deliver(dovecot, account.username, mail(number), { flags: 'S' })

const libraries: number[] = []
const pelliwick: number[] = []
// The two take turns, so that a change in the computer's load falls on both.
for (let run = 0; run < RUNS; run++) {
  libraries.push(await timed(() => withLibraries(account, dovecot)))
  pelliwick.push(await timed(() => withPelliwick(account)))
}
const [theirs, ours] = [median(libraries), median(pelliwick)]
console.log(
  `${MESSAGES} messages: ${ours.toFixed(0)} ms, the libraries alone ${theirs.toFixed(0)} ms (${(ours / theirs).toFixed(2)} times)`
)
await backEnd.stop()
dovecot.stop()
