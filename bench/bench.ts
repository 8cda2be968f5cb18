import type { Page } from 'playwright-core'
import { addMailbox } from '../e2e/add-mailbox.ts'
import { type Launched, launch } from '../e2e/desktop.ts'
import { deliver, renumber, startDovecot } from '../e2e/servers/dovecot.ts'
import { startSmtp } from '../e2e/servers/smtp.ts'
import { benchAgents } from './agents.ts'
import { benchAssistant } from './assistant.ts'
import { benchCalendar } from './calendar.ts'
import { benchArchiving, benchManyAtOnce, benchNewMail } from './changes.ts'
import { attempt, compare, noteHeading, printTable } from './compare.ts'
import { benchDashboard } from './dashboard.ts'
import { benchFetching } from './fetch-mail.ts'
import { fillCache } from './fill-cache.ts'
import { benchLabels } from './labels.ts'
import { benchList, benchSearchAndScrolling } from './list.ts'
import { makeMail, makeSpecialMails } from './mail.ts'
import { installShown, LIST, ROW, startAtInbox } from './measure.ts'
import { openLibraries } from './open-libraries.ts'
import { benchReader } from './reader.ts'
import { storeSummaries } from './store-summaries.ts'
import { type BenchedModel, withSummaries } from './summaries.ts'

// The program with a full mailbox, beside what the libraries underneath reach alone on the same work, and then
// with one four times as large. A count of 0 leaves that mailbox out:
//   npm run bench [-- COUNT [LARGE_COUNT]]

const fullCount = Number(process.argv[2] ?? 50_000)
const largeCount = Number(process.argv[3] ?? 4 * fullCount)
const FULL_USER = 'robin@bench.example'
const LARGE_USER = 'archivist@bench.example'
const SENT = 2000
/** So many of the newest mails have their summary from the start. */
const SUMMARIES = 10_000
const MS_BETWEEN_MAILS = 10 * 60_000
/** Of the large mailbox no more than these are ever fetched. */
const NEWEST = 500
/** Reading and archiving thousands of mails takes its time on a busy machine. */
const PATIENCE_MS = 120_000

interface LoadedMailbox {
  readonly user: string
  readonly userData: string
}

/** The newest mail of a mailbox came this morning. */
const dateOf = (number: number, count: number): number => Date.now() - (count - number + 30) * MS_BETWEEN_MAILS

const dovecot = await startDovecot()
const smtp = await startSmtp({ password: dovecot.password })
try {
  if (fullCount > 0) {
    noteHeading(`Fetching ${fullCount} mails`)
    deliverMailbox(FULL_USER, fullCount, (number) => makeMail(number, dateOf(number, fullCount)))
    for (const mail of makeSpecialMails()) deliver(dovecot, FULL_USER, mail, { flags: 'S' })
    await attempt('Fetching', () => benchFetching(dovecot, FULL_USER, Math.min(2000, fullCount - 100)))
  }
  // Side by side: each takes minutes, and no bar goes by them.
  const [large, full] = await Promise.all([
    largeCount > 0 && attempt('Filling the large mailbox', () => loadLargeMailbox(LARGE_USER, largeCount)),
    fullCount > 0 && attempt('Loading the full mailbox', () => loadFullMailbox(FULL_USER))
  ])
  if (full) await attempt('The full mailbox', () => benchFullMailbox(full, fullCount))
  if (large) await attempt('The large mailbox', () => benchLargeMailbox(large, largeCount))
} finally {
  await smtp.stop()
  dovecot.stop()
}
printTable()

function loadFullMailbox(user: string): Promise<LoadedMailbox> {
  return loadMailbox(user, (page) =>
    compare({ what: 'Loading them into the page', unit: 's', rounds: 1, program: () => loadOlderMail(page) })
  )
}

function loadLargeMailbox(user: string, count: number): Promise<LoadedMailbox> {
  deliverMailbox(user, count, (number) =>
    number < count - NEWEST ? 'Subject: Never fetched\r\n\r\n' : makeMail(number, dateOf(number, count))
  )
  return loadMailbox(user, (page) => fillCache(page, dateOf(0, count), MS_BETWEEN_MAILS))
}

async function benchFullMailbox(mailbox: LoadedMailbox, count: number): Promise<void> {
  noteHeading(`${count} mails`)
  const { user } = mailbox
  const bare = await openLibraries(count)
  await withProgram(mailbox, (program, model) => {
    const { page } = program
    const deliverNext = newMailFor(user, count)
    return benchInTurn(page, count, {
      'The list': () => benchList({ page, count, clickBar: 50, bare }),
      'Search and scrolling': () => benchSearchAndScrolling(page, count, bare),
      'The reader': () => benchReader(page, bare),
      'New mail': () => benchNewMail(program, deliverNext, bare),
      'The dashboard': () => benchDashboard(page, deliverNext),
      'The assistant': () => benchAssistant(page, model),
      Agents: () => benchAgents(program),
      Labels: () => benchLabels(page, count, model),
      'The calendar': () => benchCalendar(page),
      Archiving: () => benchArchiving(page),
      'Many at once': () => benchManyAtOnce(page, () => renumber(dovecot, user))
    })
  }).finally(() => bare.context().browser()?.close())
}

async function benchLargeMailbox(mailbox: LoadedMailbox, count: number): Promise<void> {
  noteHeading(`${count} mails`)
  await withProgram(mailbox, (program) =>
    benchInTurn(program.page, count, {
      'The list': () => benchList({ page: program.page, count, clickBar: 100 }),
      'New mail': () => benchNewMail(program, newMailFor(mailbox.user, count)),
      Archiving: () => benchArchiving(program.page)
    })
  )
}

/** Each begins at the inbox of a page that was started anew, whatever the one before has left behind. */
async function benchInTurn(page: Page, count: number, benches: Record<string, () => Promise<void>>): Promise<void> {
  for (const [what, bench] of Object.entries(benches)) await attempt(what, () => startAtInbox(page, count).then(bench))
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

/** Adds the account to a new installation, has its mail loaded, and ends the program. */
async function loadMailbox(user: string, load: (page: Page) => Promise<void>): Promise<LoadedMailbox> {
  const { page, desktop, close } = await launch()
  try {
    await addAccount(page, user)
    await load(page)
    await storeSummaries(page, SUMMARIES)
  } catch (error) {
    await close()
    throw error
  }
  await desktop.kill()
  return { user, userData: desktop.userData }
}

/** Measures in the program's next start, while summaries come in. */
async function withProgram(
  { user, userData }: LoadedMailbox,
  measure: (program: Launched, model: BenchedModel) => Promise<void>
): Promise<void> {
  const program = await launch({ userData })
  try {
    program.page.setDefaultTimeout(PATIENCE_MS)
    await installShown(program.page)
    await withSummaries(
      program,
      (mail) => deliver(dovecot, user, mail, { flags: 'S' }),
      (model) => measure(program, model)
    )
  } finally {
    await program.close()
  }
}

async function addAccount(page: Page, email: string): Promise<void> {
  await addMailbox(page, { email, displayName: 'Robin Doe', dovecot, smtp })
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
