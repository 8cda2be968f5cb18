import type { Page } from 'playwright-core'
import { type Launched, launch } from '../e2e/desktop.ts'
import { deliver, renumber, startDovecot } from '../e2e/servers/dovecot.ts'
import { startSmtp } from '../e2e/servers/smtp.ts'
import { benchArchiving, benchManyAtOnce, benchNewMail } from './changes.ts'
import { compare, noteHeading, printTable } from './compare.ts'
import { benchDashboard } from './dashboard.ts'
import { benchFetching } from './fetch-mail.ts'
import { fillCache } from './fill-cache.ts'
import { benchList, benchSearchAndScrolling } from './list.ts'
import { makeMail, makeSpecialMails } from './mail.ts'
import { installShown, LIST, ROW } from './measure.ts'
import { openLibraries } from './open-libraries.ts'
import { benchReader } from './reader.ts'

// The program with a full mailbox, beside what the libraries underneath reach alone on the same work, and then
// with one four times as large. A count of 0 leaves that mailbox out:
//   npm run bench [-- COUNT [LARGE_COUNT]]

const fullCount = Number(process.argv[2] ?? 50_000)
const largeCount = Number(process.argv[3] ?? 4 * fullCount)
const SENT = 2000
const MS_BETWEEN_MAILS = 10 * 60_000
/** Of the large mailbox no more than these are ever fetched. */
const NEWEST = 500
/** Reading and archiving thousands of mails takes its time on a busy machine. */
const PATIENCE_MS = 180_000

/** The newest mail of a mailbox came this morning. */
const dateOf = (number: number, count: number): number => Date.now() - (count - number + 30) * MS_BETWEEN_MAILS

const dovecot = await startDovecot()
const smtp = await startSmtp({ password: dovecot.password })
try {
  if (fullCount > 0) await benchFullMailbox('robin@bench.example', fullCount)
  if (largeCount > 0) await benchLargeMailbox('archivist@bench.example', largeCount)
} finally {
  await smtp.stop()
  dovecot.stop()
}
printTable()

async function benchFullMailbox(user: string, count: number): Promise<void> {
  noteHeading(`${count} mails`)
  deliverMailbox(user, count, (number) => makeMail(number, dateOf(number, count)))
  for (const mail of makeSpecialMails()) deliver(dovecot, user, mail, { flags: 'S' })
  await benchFetching(dovecot, user, Math.min(2000, count - 100))

  const load = (page: Page) =>
    compare({ what: 'Loading them into the page', unit: 's', rounds: 1, program: () => loadOlderMail(page) })
  const bare = await openLibraries(count)
  await withProgram(user, load, async (program) => {
    const { page } = program
    await benchList({ page, count, clickBar: 50, bare })
    await benchSearchAndScrolling(page, count, bare)
    await benchReader(page, bare)
    const deliverNext = newMailFor(user, count)
    await benchNewMail(program, deliverNext, bare)
    await benchDashboard(page, deliverNext)
    await benchArchiving(page)
    await benchManyAtOnce(page, () => renumber(dovecot, user))
  }).finally(() => bare.context().browser()?.close())
}

async function benchLargeMailbox(user: string, count: number): Promise<void> {
  noteHeading(`${count} mails`)
  deliverMailbox(user, count, (number) =>
    number < count - NEWEST ? 'Subject: Never fetched\r\n\r\n' : makeMail(number, dateOf(number, count))
  )
  const load = (page: Page) => fillCache(page, dateOf(0, count), MS_BETWEEN_MAILS)
  await withProgram(user, load, async (program) => {
    await benchList({ page: program.page, count, clickBar: 100 })
    await benchNewMail(program, newMailFor(user, count))
    await benchArchiving(program.page)
  })
}

function deliverMailbox(user: string, count: number, mailOf: (number: number) => string): void {
  for (let number = 0; number < count; number++) {
    deliver(dovecot, user, mailOf(number), { flags: number % 4 === 0 ? '' : 'S' })
  }
  for (let number = 0; number < SENT; number++) {
    deliver(dovecot, user, makeMail(number, dateOf(number, count)), { mailbox: 'Sent', flags: 'S' })
  }
}

function newMailFor(user: string, count: number): () => void {
  let next = count
  return () => deliver(dovecot, user, makeMail(next++, Date.now()))
}

/** Adds the account, has its mail loaded, and measures in the program's next start. */
async function withProgram(
  user: string,
  load: (page: Page) => Promise<void>,
  measure: (program: Launched) => Promise<void>
): Promise<void> {
  let program = await launch()
  try {
    await addAccount(program.page, user)
    await load(program.page)
    await program.desktop.kill()
    program = await launch({ userData: program.desktop.userData })
    program.page.setDefaultTimeout(PATIENCE_MS)
    await installShown(program.page)
    await measure(program)
  } finally {
    await program.close()
  }
}

async function addAccount(page: Page, email: string): Promise<void> {
  await page.evaluate((input) => pelliwick?.accounts.add(input), {
    email,
    displayName: 'Robin Doe',
    password: dovecot.password,
    provider: 'imap' as const,
    imap: { host: dovecot.host, port: dovecot.imapsPort, secure: true },
    smtp: { host: smtp.host, port: smtp.port, secure: false }
  })
  await page.reload()
  await page.locator(ROW).first().waitFor({ timeout: PATIENCE_MS })
}

/** Seconds of asking for older mail until there is none. */
async function loadOlderMail(page: Page): Promise<number> {
  const started = performance.now()
  await page.evaluate(async (list) => {
    const footer = () => document.querySelector(list)?.lastElementChild
    while (footer()?.textContent !== 'No older mail') {
      footer()?.querySelector('button')?.click()
      await new Promise((resolve) => setTimeout(resolve, 5))
    }
  }, LIST)
  return (performance.now() - started) / 1000
}
