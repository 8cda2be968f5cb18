import type { Page } from 'playwright-core'
import { type Launched, launch } from '../e2e/desktop.ts'
import { deliver, renumber, startDovecot } from '../e2e/servers/dovecot.ts'
import { startSmtp } from '../e2e/servers/smtp.ts'
import { benchManyAtOnce, benchNewMail } from './changes.ts'
import { compare, printTable } from './compare.ts'
import { fetchByLibraries, fetchByProgram } from './fetch-mail.ts'
import { benchList } from './list.ts'
import { makeMail, makeSpecialMails } from './mail.ts'
import { installShown, LIST, ROW } from './measure.ts'
import { openLibraries } from './open-libraries.ts'
import { benchReader } from './reader.ts'

// The program with a full mailbox, beside what the libraries underneath reach alone on the same work:
//   npm run bench [-- COUNT]

const count = Number(process.argv[2] ?? 50_000)
const SENT = 2000
const user = 'robin@bench.example'

/** The newest mail of the full mailbox came this morning, the oldest a year ago. */
const dateOf = (number: number): number => Date.now() - (count - number + 30) * 10 * 60_000

const dovecot = await startDovecot()
const smtp = await startSmtp({ password: dovecot.password })
const bare = await openLibraries(count)
let program: Launched | undefined
try {
  for (let number = 0; number < count; number++) {
    deliver(dovecot, user, makeMail(number, dateOf(number)), { flags: number % 4 === 0 ? '' : 'S' })
  }
  for (const mail of makeSpecialMails()) deliver(dovecot, user, mail, { flags: 'S' })
  for (let number = 0; number < SENT; number++) {
    deliver(dovecot, user, makeMail(number, dateOf(number)), { mailbox: 'Sent', flags: 'S' })
  }
  await benchFetching()
  program = await launch()
  await load(program.page)
  await program.desktop.kill()
  program = await launch({ userData: program.desktop.userData })
  // Archiving thousands of mails takes its time on a busy machine.
  program.page.setDefaultTimeout(120_000)
  await installShown(program.page)
  await benchList(program.page, bare)
  await benchReader(program.page, bare)
  let next = count
  await benchNewMail(program, bare, () => deliver(dovecot, user, makeMail(next++, Date.now())))
  await benchManyAtOnce(program.page, () => renumber(dovecot, user))
} finally {
  await program?.close()
  await bare.context().browser()?.close()
  await smtp.stop()
  dovecot.stop()
}
printTable()

async function benchFetching(): Promise<void> {
  const mails = Math.min(2000, count - 100)
  await compare({
    what: `First sync and ${mails} older mails`,
    unit: 's',
    timesLibraries: 1.5,
    program: () => fetchByProgram(dovecot, user, mails),
    libraries: () => fetchByLibraries(dovecot, user, mails)
  })
}

/** Adds the account and asks for older mail until there is none. */
async function load(page: Page): Promise<void> {
  await page.evaluate((input) => pelliwick?.accounts.add(input), {
    email: user,
    displayName: 'Robin Doe',
    password: dovecot.password,
    provider: 'imap' as const,
    imap: { host: dovecot.host, port: dovecot.imapsPort, secure: true },
    smtp: { host: smtp.host, port: smtp.port, secure: false }
  })
  await page.reload()
  await page.locator(ROW).first().waitFor()
  const loadPages = async () => {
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
  await compare({ what: `Loading ${count} mails into the page`, unit: 's', rounds: 1, program: loadPages })
}
