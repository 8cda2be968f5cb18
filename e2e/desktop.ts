import { type ChildProcess, type ForkOptions, fork } from 'node:child_process'
import { once } from 'node:events'
import { existsSync, mkdtempSync, readFileSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join, resolve } from 'node:path'
import { type Browser, chromium, type Page } from 'playwright-core'
import type {} from '../src/renderer/state/bridge.ts'
import { certificates } from './servers/certificates.ts'

const root = resolve(import.meta.dirname, '..')

/** What the program asked of the system. */
export type SystemEvent = { readonly type: 'opened'; readonly target: string }

/** What a test may do in place of the user or the system. */
export type SystemAction = 'resume' | 'quit' | 'second-instance'

export interface Desktop {
  readonly userData: string
  /** What the program opened, oldest first. */
  readonly opened: readonly string[]
  /** Everything the main process has printed. */
  log(): string
  act(action: SystemAction): void
  /** Ends the program as a power cut would. */
  kill(): Promise<void>
  /** Resolves when the program has ended by itself. */
  ended(): Promise<void>
}

export interface LaunchOptions {
  /** An earlier start's folder, to go on with its data. */
  readonly userData?: string
  readonly env?: Readonly<Record<string, string>>
  /** Another program's folder, in place of the application's. */
  readonly program?: string
}

export interface Launched {
  readonly page: Page
  readonly desktop: Desktop
  /** Ends the program and removes its data. */
  close(): Promise<void>
}

/** Starts the built program and attaches to its page. */
export async function launch({ userData, env = {}, program: app = root }: LaunchOptions = {}): Promise<Launched> {
  const folder = userData ?? mkdtempSync(join(tmpdir(), 'pelliwick-e2e-'))
  const portFile = [join(folder, 'Chromium', 'DevToolsActivePort'), join(folder, 'DevToolsActivePort')]
  for (const file of portFile) rmSync(file, { force: true })

  const program = start(resolve(root, app), folder, {
    PELLIWICK_HEADLESS: '1',
    NODE_EXTRA_CA_CERTS: certificates.authority,
    ...env
  })
  const exit = once(program, 'exit')
  let log = ''
  for (const output of [program.stdout, program.stderr]) output?.on('data', (text) => (log += text))
  const events: SystemEvent[] = []
  program.on('message', (event) => events.push(event as SystemEvent))

  const kill = async () => {
    program.kill('SIGKILL')
    await exit
  }
  const running = () => program.exitCode === null && program.signalCode === null
  try {
    const port = await waitFor('the window', () => {
      if (!running()) throw new Error(`The program ended at once:\n${log}`)
      return readPort(portFile)
    })
    const browser = await chromium.connectOverCDP(`http://127.0.0.1:${port}`)
    const page = await waitFor('the page', () => findPage(browser))
    await page.waitForLoadState()
    return {
      page,
      desktop: {
        userData: folder,
        get opened() {
          return events.filter(({ type }) => type === 'opened').map(({ target }) => target)
        },
        log: () => log,
        act: (type) => program.send({ type }),
        kill,
        async ended() {
          await exit
        }
      },
      async close() {
        if (running()) await kill()
        rmSync(folder, { recursive: true, force: true, maxRetries: 5 })
      }
    }
  } catch (error) {
    await kill()
    throw new Error(`${error instanceof Error ? error.message : error}\n${log}`, { cause: error })
  }
}

/** On Electron where the tests are told to use it, else on the host. */
function start(app: string, userData: string, env: Readonly<Record<string, string>>): ChildProcess {
  const switches = [`--user-data-dir=${userData}`, '--remote-debugging-port=0']
  const control = join(root, 'e2e', 'control.cjs')
  const options: ForkOptions = { cwd: root, silent: true, env: { ...process.env, ...env }, execArgv: [] }
  const electron = process.env.ELECTRON
  if (electron) {
    const sandbox = process.getuid?.() === 0 ? ['--no-sandbox'] : []
    return fork('-r', [control, ...sandbox, ...switches, app], { ...options, execPath: electron })
  }
  return fork(join(root, 'host', 'start.ts'), [`--require=${control}`, ...switches, app], options)
}

function readPort(files: readonly string[]): string | undefined {
  const file = files.find((path) => existsSync(path))
  return file && readFileSync(file, 'utf8').split('\n', 1)[0]
}

function findPage(browser: Browser): Page | undefined {
  const pages = browser.contexts().flatMap((context) => context.pages())
  return pages.find((page) => page.url().endsWith('/index.html'))
}

/** Asks again until there is an answer. */
export async function waitFor<Result>(
  what: string,
  ask: () => Result | Promise<Result>,
  timeoutMs = 15_000
): Promise<NonNullable<Result>> {
  const end = Date.now() + timeoutMs
  for (;;) {
    const answer = await ask()
    if (answer) return answer
    if (Date.now() > end) throw new Error(`Waited too long for ${what}.`)
    await new Promise((resolve) => setTimeout(resolve, 25))
  }
}
