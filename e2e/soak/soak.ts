import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setTimeout as pause } from 'node:timers/promises'
import type { Page } from 'playwright-core'
import { type Launched, launch, waitFor } from '../desktop.ts'
import type { Dovecot } from '../servers/dovecot.ts'
import { startSmtp } from '../servers/smtp.ts'
import { compareFolder } from './compare-folder.ts'
import { Journal } from './journal.ts'
import { Ledger } from './ledger.ts'
import { OtherClient } from './other-client.ts'
import { readStore, type StoredMail } from './page-store.ts'
import { type Fault, type Step, type Turn, turnsOf } from './turns.ts'
import { startUnreliableLine, type UnreliableLine } from './unreliable-line.ts'
import { WindowUser } from './window-user.ts'

/** More than one page of older mail. */
const FIRST_MAILS = 130
/** The program reloads a page that died so often, and no more within some minutes. */
const PAGE_RELOADS = 3
/** Flags of so many messages are read again with each refresh. */
const FLAGS_PER_REFRESH = 200
/** Longer than any request may take. */
const REST_MS = 60_000

export interface SoakOptions {
  readonly seed: number
  /** Whether there is another turn after so many. */
  readonly goesOn: (turns: number) => boolean
  readonly log: (line: string) => void
}

/** Lets the program live through a bad time, and answers what is wrong with its mail afterwards. */
export async function soak(dovecot: Dovecot, { seed, goesOn, log }: SoakOptions): Promise<readonly string[]> {
  const user = `soak${seed}.${process.pid}.${Date.now().toString(36)}`
  const line = await startUnreliableLine(dovecot.imapsPort)
  const smtp = await startSmtp({ password: dovecot.password })
  const ledger = new Ledger()
  const others = await OtherClient.connect(dovecot, user, ledger)
  const run = new SoakRun(others, ledger, line, `${user}@mail.test`, log)
  try {
    await others.deliver('INBOX', FIRST_MAILS, 0.9)
    await run.addAccount({ username: user, password: dovecot.password, smtpPort: smtp.port })
    let turns = 0
    for (const turn of turnsOf(seed)) {
      if (!goesOn(turns)) break
      turns++
      await run.take(turn, turns)
    }
    log(`After ${turns} turns everyone rests.`)
    return await run.settle()
  } finally {
    await run.end()
    await others.close()
    line.stop()
    await smtp.stop()
  }
}

interface SignIn {
  readonly username: string
  readonly password: string
  readonly smtpPort: number
}

class SoakRun {
  private readonly others: OtherClient
  private readonly ledger: Ledger
  private readonly line: UnreliableLine
  private readonly email: string
  private readonly log: (line: string) => void
  private readonly opened = new Set(['INBOX', 'Sent'])
  private readonly userData = mkdtempSync(join(tmpdir(), 'pelliwick-soak-'))
  private readonly journal = new Journal(join(this.userData, 'journal'))
  private program: Launched | null = null
  private current: Page | null = null
  private user: WindowUser | null = null
  private startedAt = 0
  private pageDeaths = 0

  constructor(others: OtherClient, ledger: Ledger, line: UnreliableLine, email: string, log: (line: string) => void) {
    this.others = others
    this.ledger = ledger
    this.line = line
    this.email = email
    this.log = log
  }

  async addAccount({ username, password, smtpPort }: SignIn): Promise<void> {
    const { email, line } = this
    const page = await this.start()
    await page.evaluate((account) => pelliwick?.accounts.add(account), {
      email,
      username,
      password,
      displayName: 'Robin Doe',
      provider: 'imap' as const,
      imap: { host: 'localhost', port: line.port, secure: true },
      smtp: { host: 'localhost', port: smtpPort, secure: false }
    })
    // The next start finds it.
    await this.restart()
    await this.rest()
  }

  /** All of a turn happens at once. */
  async take({ others, user, fault }: Turn, number: number): Promise<void> {
    const tell = (who: string, told: string) => this.log(`${String(number).padStart(4)}  ${who.padEnd(6)} ${told}`)
    const attempt = async (who: string, step: Step<string>, act: () => Promise<string>) => {
      await pause(step.delayMs)
      const told = await act().catch((error: Error) => `fails to ${step.deed}: ${error.message.split('\n', 1)[0]}`)
      tell(who, told)
    }
    const doAll = async <Deed extends string>(
      who: string,
      steps: readonly Step<Deed>[],
      act: (step: Step<Deed>) => Promise<string>
    ) => {
      for (const step of steps) await attempt(who, step, () => act(step))
    }
    await Promise.all([
      doAll('other', others, (step) => this.others.do(step)),
      doAll('user', user, (step) => this.use(step)),
      doAll('fault', fault ? [fault] : [], (step) => this.fail(step))
    ])
  }

  private async use(step: Turn['user'][number]): Promise<string> {
    if (!this.user) throw new Error('there is no window')
    const { told, opened } = await this.user.do(step)
    if (opened !== undefined) this.opened.add(opened)
    return told
  }

  private async fail({ deed, which: [amount] }: Step<Fault>): Promise<string> {
    switch (deed) {
      case 'cut the connections':
        this.line.cut()
        return 'the connections are cut'
      case 'cut them in the middle of an answer': {
        const bytes = Math.floor(amount ** 3 * 100_000)
        this.line.cutAfter(bytes)
        return `the connections will be cut ${bytes} bytes later`
      }
      case 'be offline':
        this.line.break()
        await pause(amount * 3000)
        this.line.mend()
        return 'the server was out of reach'
      case 'wake up from sleep':
        await this.program?.desktop.act('resume')
        return 'the computer wakes up'
      case 'kill the page':
        if (this.pageDeaths < PAGE_RELOADS && this.program) {
          this.pageDeaths++
          this.user = null
          this.current = await this.program.desktop.crashPage()
          await this.sitDown()
          return 'the page was killed'
        }
        await this.restart()
        return 'the page was killed once too often; the program was started anew'
      case 'kill the program':
        await this.restart()
        return 'the program was killed and started anew'
      case 'quit the program':
        this.user = null
        await this.program?.desktop.act('quit')
        await this.program?.desktop.ended()
        await this.start()
        await this.sitDown()
        return 'the program was quit and started anew'
    }
  }

  private get page(): Page {
    if (!this.current) throw new Error('The program has not started.')
    return this.current
  }

  private async sitDown(): Promise<void> {
    this.user = await WindowUser.sitDown(this.page, this.email)
  }

  private async restart(): Promise<void> {
    this.user = null
    await this.program?.desktop.kill()
    await this.start()
    await this.sitDown()
  }

  private async start(): Promise<Page> {
    this.pageDeaths = 0
    this.startedAt = Date.now()
    this.program = await launch({
      userData: this.userData,
      env: { PELLIWICK_TEST_JOURNAL: join(this.userData, 'journal') }
    })
    this.current = this.program.page
    return this.current
  }

  /** Lets the mail come to rest and answers what is wrong with it. */
  async settle(): Promise<readonly string[]> {
    this.line.mend()
    if (!this.user) await this.restart()
    const before = await this.rest()
    const existing = await this.others.folders()
    const folders = [...this.opened].filter((folder) => existing.includes(folder))
    await this.user?.reloadFolders()

    let store = before
    for (let unchanged = 0; unchanged <= Math.ceil(store.rows.length / FLAGS_PER_REFRESH); ) {
      for (const folder of folders) {
        await this.user?.openFolder(folder)
        await this.user?.refresh()
        await this.rest()
        await this.user?.loadOlderMail()
      }
      const next = await this.rest()
      unchanged = JSON.stringify(next) === JSON.stringify(store) ? unchanged + 1 : 0
      store = next
    }

    this.ledger.enter(this.journal.read())
    const differences = []
    for (const folder of folders) differences.push(...compareFolder(folder, await this.others.read(folder), store))
    return [...differences, ...this.ledger.faults(await this.others.findAll()), ...lostMarks(before, store)]
  }

  /** Waits until nothing is asked of the main process, nothing is held back and nothing changes any more. */
  private async rest(): Promise<StoredMail> {
    let last = ''
    let why = ''
    const ask = async () => {
      const open = this.journal.read().filter(({ at, answer }) => at >= this.startedAt && !answer)
      const store = await readStore(this.page)
      const text = JSON.stringify(store)
      why = `${store.held} messages are held; still asked: ${JSON.stringify(open)}`
      const settled = open.length === 0 && store.held === 0 && text === last
      last = text
      return settled ? store : undefined
    }
    return waitFor('the program to come to rest', ask, REST_MS).catch((error: Error) => {
      throw new Error(`${error.message} ${why}`)
    })
  }

  async end(): Promise<void> {
    await this.program?.close()
    rmSync(this.userData, { recursive: true, force: true })
  }
}

/** What only this computer knows of a mail has to stay for as long as the mail does. */
function lostMarks(before: StoredMail, after: StoredMail): string[] {
  const known = new Map(before.rows.map((row) => [row.id, row]))
  return after.rows.flatMap(({ id, snoozeUntil, pinnedAt }) => {
    const row = known.get(id)
    const kept = !row || (row.snoozeUntil === snoozeUntil && row.pinnedAt === pinnedAt)
    return kept ? [] : [`${id} has lost its pin or snooze`]
  })
}
