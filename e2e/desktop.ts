import { type ChildProcess, type ForkOptions, fork } from 'node:child_process'
import { randomUUID } from 'node:crypto'
import { once } from 'node:events'
import { existsSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { delimiter, join, resolve } from 'node:path'
import type { ContextMenuParams } from 'electron'
import { type Browser, chromium, type Page } from 'playwright-core'
import type {} from '../src/renderer/state/bridge.ts'
import { certificates } from './servers/certificates.ts'
import { freePort } from './servers/ports.ts'

const root = resolve(import.meta.dirname, '..')

/** A page that hangs is given up only after some fifteen seconds. */
const NEW_PAGE_TIMEOUT_MS = 45_000

/** What the program asked of the system. */
export type SystemEvent =
  | { readonly type: 'copied'; readonly text: string }
  | { readonly type: 'menu'; readonly labels: readonly string[] }
  | { readonly type: 'proposed'; readonly path: string }
  | { readonly type: 'proxied'; readonly url: string }
  | ({ readonly type: 'notice' } & ShownNotice)
  | { readonly type: 'done'; readonly id: number; readonly result?: unknown; readonly error?: string }

export interface ShownNotice {
  readonly title: string
  readonly body: string
}

/** What a test may do in place of the user or the system. */
export type SystemAction = 'resume' | 'quit' | 'close-window' | 'second-instance' | 'use-proxy'

export interface Desktop {
  readonly userData: string
  /** What the program opened, oldest first. */
  readonly opened: readonly string[]
  /** What the main process put on the clipboard, oldest first. */
  readonly copied: readonly string[]
  /** The labels of the menus that it popped up, oldest first. */
  readonly menus: readonly (readonly string[])[]
  /** The notices it showed, oldest first. */
  readonly notices: readonly ShownNotice[]
  /** The places that its save dialogs proposed, oldest first. */
  readonly proposed: readonly string[]
  /** What went through the user's proxy, once there is one. */
  readonly proxied: readonly string[]
  /** Everything the main process has printed. */
  log(): string
  act(action: SystemAction): Promise<void>
  /** Clicks an item of the menu bar by its id, or one of the open context menu by its label. */
  clickMenu(item: string): Promise<void>
  clickNotice(index: number): Promise<void>
  /** What save dialogs answer from now on; null cancels them. */
  saveTo(path: string | null): Promise<void>
  /** Right-clicks the page at something like this, and answers what the menu offers. */
  rightClick(facts: Partial<ContextMenuParams>): Promise<readonly string[]>
  isWindowShown(): Promise<boolean>
  /** How many bytes the main process holds that it still needs. */
  memory(): Promise<number>
  /** Ends the page's process and answers the page that takes its place. */
  crashPage(): Promise<Page>
  /** Waits for the page that takes the place of one that died or hung. */
  nextPage(): Promise<Page>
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
  /** With an AI service, leaves the welcome screen and the offer to sign in as a new user meets them. */
  readonly newUser?: boolean
}

export interface Launched {
  readonly page: Page
  readonly desktop: Desktop
  /** Ends the program and removes its data. */
  close(): Promise<void>
}

/** Starts the built program and attaches to its page. */
export async function launch({
  userData,
  env = {},
  program: app = root,
  newUser = false
}: LaunchOptions = {}): Promise<Launched> {
  const folder = userData ?? mkdtempSync(join(tmpdir(), 'pelliwick-e2e-'))
  // Between two starts, another test's program could take the usual port, and agents would look for this one in vain.
  if (!userData) writeFileSync(join(folder, 'agents.json'), JSON.stringify({ port: await freePort() }))
  const portFile = [join(folder, 'Chromium', 'DevToolsActivePort'), join(folder, 'DevToolsActivePort')]
  for (const file of portFile) rmSync(file, { force: true })

  const openedFile = join(folder, `opened-${randomUUID()}`)
  const program = start(resolve(root, app), folder, {
    PELLIWICK_HEADLESS: '1',
    PELLIWICK_TEST_OPENED: openedFile,
    PATH: [join(root, 'e2e', 'bin'), process.env.PATH].join(delimiter),
    NODE_EXTRA_CA_CERTS: certificates.authority,
    ...env
  })
  const exit = once(program, 'exit')
  let log = ''
  for (const output of [program.stdout, program.stderr]) output?.on('data', (text) => (log += text))
  const { eventsOf, command } = attachControl(program)

  const kill = async () => {
    program.kill('SIGKILL')
    await exit
  }
  const running = () => program.exitCode === null && program.signalCode === null
  try {
    const port = await waitFor(
      'the window',
      () => {
        if (!running()) throw new Error(`The program ended at once:\n${log}`)
        return readPort(portFile)
      },
      NEW_PAGE_TIMEOUT_MS
    )
    const browser = await chromium.connectOverCDP(`http://127.0.0.1:${port}`)
    const page = await waitFor('the page', () => findPage(browser), NEW_PAGE_TIMEOUT_MS)
    await page.waitForLoadState()
    if (env.PELLIWICK_API_URL && !newUser) await declineAiAccount(page)
    let current = page
    const nextPage = async () => {
      current = await waitFor('a new page', () => findPage(browser, current), NEW_PAGE_TIMEOUT_MS)
      await current.waitForFunction(() => document.title !== '' && document.readyState === 'complete')
      return current
    }
    return {
      page,
      desktop: {
        userData: folder,
        get opened() {
          return existsSync(openedFile) ? readFileSync(openedFile, 'utf8').split('\0').slice(0, -1) : []
        },
        get copied() {
          return eventsOf('copied').map(({ text }) => text)
        },
        get menus() {
          return eventsOf('menu').map(({ labels }) => labels)
        },
        get notices() {
          return eventsOf('notice').map(({ title, body }) => ({ title, body }))
        },
        get proposed() {
          return eventsOf('proposed').map(({ path }) => path)
        },
        get proxied() {
          return eventsOf('proxied').map(({ url }) => url)
        },
        log: () => log,
        async act(action) {
          // A program that quits has no time for an answer.
          if (action === 'quit' || action === 'close-window') program.send({ id: 0, type: action })
          else await command(action)
        },
        async clickMenu(item) {
          await command('click-menu', { item })
        },
        async clickNotice(index) {
          await command('click-notice', { index })
        },
        async saveTo(path) {
          await command('save-to', { path })
        },
        rightClick: (facts) => command('right-click', { facts }) as Promise<readonly string[]>,
        isWindowShown: () => command('window-shown') as Promise<boolean>,
        memory: () => command('memory') as Promise<number>,
        async crashPage() {
          const devTools = await current.context().newCDPSession(current)
          // Nobody is left to answer.
          devTools.send('Page.crash').catch(() => {})
          return nextPage()
        },
        nextPage,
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

async function declineAiAccount(page: Page): Promise<void> {
  await page.evaluate(() => localStorage.setItem('pelliwick-mailbox-sign-in-prompt', 'off'))
  const skip = page.getByRole('button', { name: 'Skip for now' })
  await waitFor('the welcome screen to go', async () => {
    if (await skip.isVisible()) await skip.click()
    return page.evaluate(() => localStorage.getItem('pelliwick-onboarding-seen'))
  })
}

/** The test's side of what `control.cjs` does in the program. */
function attachControl(program: ChildProcess) {
  const events: SystemEvent[] = []
  program.on('message', (event) => events.push(event as SystemEvent))
  const eventsOf = <Type extends SystemEvent['type']>(type: Type) =>
    events.filter((event): event is Extract<SystemEvent, { type: Type }> => event.type === type)

  let commands = 0
  const command = async (type: string, details: object = {}): Promise<unknown> => {
    const id = ++commands
    program.send({ id, type, ...details })
    const { result, error } = await waitFor(type, () => eventsOf('done').find((event) => event.id === id))
    if (error !== undefined) throw new Error(error)
    return result
  }
  return { eventsOf, command }
}

/** On Electron where the tests are told to use it, else on the host. */
function start(app: string, userData: string, env: Readonly<Record<string, string>>): ChildProcess {
  const switches = [`--user-data-dir=${userData}`, '--remote-debugging-port=0']
  const control = join(root, 'e2e', 'control.cjs')
  const options: ForkOptions = { cwd: root, silent: true, env: { ...process.env, ...env }, execArgv: [] }
  const electron = process.env.ELECTRON
  if (electron) {
    const own = (process.env.ELECTRON_SWITCHES ?? '').split(' ').filter((each) => each !== '')
    return fork('-r', [control, ...own, ...switches, app], { ...options, execPath: electron })
  }
  return fork(join(root, 'host', 'start.ts'), [`--require=${control}`, ...switches, app], options)
}

function readPort(files: readonly string[]): string | undefined {
  const file = files.find((path) => existsSync(path))
  return file && readFileSync(file, 'utf8').split('\n', 1)[0]
}

function findPage(browser: Browser, except?: Page): Page | undefined {
  const pages = browser.contexts().flatMap((context) => context.pages())
  return pages.find((page) => page !== except && page.url().endsWith('/index.html'))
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
