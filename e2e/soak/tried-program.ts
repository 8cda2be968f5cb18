import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { Page } from 'playwright-core'
import { type Launched, launch, waitFor } from '../desktop.ts'
import { type Asked, Journal } from './journal.ts'
import { readStore, type StoredMail } from './page-store.ts'
import { WindowUser } from './window-user.ts'

/** The program reloads a page that died so often, and no more within some minutes. */
const PAGE_RELOADS = 3
/** Longer than any request may take. */
const REST_MS = 120_000

interface SignIn {
  readonly email: string
  readonly username: string
  readonly password: string
  readonly imapPort: number
  readonly smtpPort: number
  /** Leads to the AI service. */
  readonly env: Readonly<Record<string, string>>
}

interface Open {
  readonly program: Launched
  readonly page: Page
  readonly user: WindowUser
  readonly startedAt: number
  readonly pageDeaths: number
}

/** The program with someone in front of it, through all its starts. */
export class TriedProgram {
  /** What went wrong in the page without anyone being told. */
  readonly pageErrors: string[] = []
  private readonly email: string
  private readonly env: SignIn['env']
  private readonly log: (line: string) => void
  private readonly userData = mkdtempSync(join(tmpdir(), 'pelliwick-soak-'))
  private readonly journal = new Journal(join(this.userData, 'journal'))
  private program: Launched | null = null
  private open: Open | null = null

  /** Starts it for the first time and lets it read the mailbox. */
  static async start(
    { email, username, password, imapPort, smtpPort, env }: SignIn,
    log: (line: string) => void
  ): Promise<TriedProgram> {
    const tried = new TriedProgram(email, env, log)
    try {
      const { page } = await tried.launch()
      await page.evaluate((account) => pelliwick?.accounts.add(account), {
        email,
        username,
        password,
        displayName: 'Robin Doe',
        provider: 'imap' as const,
        imap: { host: 'localhost', port: imapPort, secure: true },
        smtp: { host: 'localhost', port: smtpPort, secure: false }
      })
      // The page learns of the account as it starts.
      await tried.kill()
      await tried.rest()
      return tried
    } catch (error) {
      await tried.end()
      throw error
    }
  }

  private constructor(email: string, env: SignIn['env'], log: (line: string) => void) {
    this.email = email
    this.env = env
    this.log = log
  }

  /** Null while it is down. */
  get user(): WindowUser | null {
    return this.open?.user ?? null
  }

  get page(): Page | null {
    return this.open?.page ?? null
  }

  /** All that the page has asked for since the first start. */
  get asked(): readonly Asked[] {
    return this.journal.read()
  }

  resume(): Promise<void> | undefined {
    return this.program?.desktop.act('resume')
  }

  async kill(): Promise<void> {
    this.open = null
    await this.program?.desktop.kill()
    await this.sitDown(await this.launch())
  }

  async quit(): Promise<void> {
    const { program } = this
    this.open = null
    await program?.desktop.act('quit')
    await program?.desktop.ended()
    await this.sitDown(await this.launch())
  }

  /** Answers false when the program had to be started anew for a page to come back. */
  async killPage(): Promise<boolean> {
    const { open } = this
    if (!open || open.pageDeaths === PAGE_RELOADS) {
      await this.kill()
      return false
    }
    this.open = null
    const page = await open.program.desktop.crashPage()
    await this.sitDown({ ...open, page, pageDeaths: open.pageDeaths + 1 })
    return true
  }

  readStore(): Promise<StoredMail> {
    if (!this.open) throw new Error('The program is down.')
    return readStore(this.open.page)
  }

  /** Waits until nothing is asked of the main process, nothing is held back and nothing changes any more. */
  async rest(): Promise<StoredMail> {
    let last = ''
    let why = 'It is down.'
    const ask = async () => {
      const { open } = this
      if (!open) return undefined
      const waiting = this.asked.filter(({ at, answer }) => at >= open.startedAt && !answer)
      const store = await readStore(open.page)
      const text = JSON.stringify(store)
      why = `${store.held} messages are held; still asked: ${JSON.stringify(waiting)}`
      const settled = waiting.length === 0 && store.held === 0 && text === last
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

  private async launch(): Promise<Omit<Open, 'user'>> {
    const startedAt = Date.now()
    const env = { ...this.env, PELLIWICK_TEST_JOURNAL: join(this.userData, 'journal') }
    const program = await launch({ userData: this.userData, env })
    this.program = program
    return { program, page: program.page, startedAt, pageDeaths: 0 }
  }

  private async sitDown(started: Omit<Open, 'user'>): Promise<void> {
    started.page.on('pageerror', ({ message }) => this.pageErrors.push(message))
    started.page.on('console', (message) => {
      if (message.type() === 'error') this.log(message.text())
    })
    this.open = { ...started, user: await WindowUser.sitDown(started.page, this.email) }
  }
}
