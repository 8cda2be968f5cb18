/*
 * Puts Electron's window interface over a Chromium page that Playwright drives. Constructing a
 * window registers it, announces its contents and starts Chromium; loadURL waits for that start,
 * since attach has to place the bindings, init scripts and request routing before the
 * application's page loads. What the page sends comes in through two bindings and becomes handled
 * requests or emitted events, while pushes go back through evaluate in slices. The loading flag
 * tells the host's own navigations from the page's, and the destroyed flag lets the several ways
 * of closing end the window once.
 */
import { EventEmitter } from 'node:events'
import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import type { BrowserWindowConstructorOptions, WebContents } from 'electron'
import type { BrowserContext, Page } from 'playwright-core'
import { app, chromiumSwitches, openWindows } from './app.ts'
import { launchChromium } from './chromium.ts'
import { download } from './download.ts'
import { killRenderers, watchForHang } from './hung-page.ts'
import { createRequests } from './ipc.ts'
import { type HostMenuItem, Menu } from './menu.ts'
import { INPUT_BINDING, inputScript, type PageInput } from './page-input.ts'
import { BINDING, pageScript, RECEIVE, SLICE } from './page-side.ts'
import { answerOwnScheme, defaultSession } from './session.ts'
import { nodeWire } from './wire.ts'

type OpenHandler = Parameters<WebContents['setWindowOpenHandler']>[0]

/** An event whose default can be prevented, as the platform's own are. */
class HostEvent {
  defaultPrevented = false
  preventDefault(): void {
    this.defaultPrevented = true
  }
}

let lastContentsId = 0

/** Nobody could reach a program that has no window. Chromium's own words fill the terminal. */
function endWithoutWindow(error: Error): never {
  const reason = /No usable sandbox/.test(error.message)
    ? 'this system allows it no sandbox. Allow user namespaces, or install Chromium from the system’s own packages'
    : error.message.split('\n', 1)[0]
  console.error(`Chromium can’t open the window: ${reason}.`)
  process.exit(1)
}

/**
 * Read afresh at each call, so a pressed accelerator finds the menu of that moment. The page's
 * script gets its list of keys once, in attach.
 */
const menuKeys = (): ReadonlyMap<string, HostMenuItem> => Menu.getApplicationMenu()?.itemsByKey() ?? new Map()

/** The page in a window. */
class HostContents extends EventEmitter {
  readonly id = ++lastContentsId
  readonly session = defaultSession
  private readonly window: BrowserWindow
  private readonly bridgeScript: string
  private context: BrowserContext | null = null
  private page: Page | null = null
  /**
   * True from the start until the load event, and again after load, replacePage or a crash; while
   * it is true, no navigation counts as the page's own.
   */
  private loading = true
  private openHandler: OpenHandler = () => ({ action: 'allow' })
  /** Pushes go out one after the other. */
  private sending: Promise<void> = Promise.resolve()

  constructor(window: BrowserWindow, preload: string | undefined) {
    super()
    this.window = window
    this.bridgeScript = preload ? pageScript(readFileSync(preload, 'utf8'), process.platform) : ''
  }

  async attach(context: BrowserContext): Promise<void> {
    this.context = context
    const requests = createRequests(this as unknown as WebContents)
    await context.exposeBinding(BINDING, ({ frame }, message) => requests(frame, message))
    if (this.bridgeScript) await context.addInitScript(this.bridgeScript)
    await context.exposeBinding(INPUT_BINDING, (_source, input) => this.hear(input))
    await context.addInitScript(inputScript([...menuKeys().keys()], process.platform))
    await context.route('**', async (route) => {
      if (await answerOwnScheme(context, route)) return
      const request = route.request()
      // A main-frame navigation after loading, such as a followed link, is the page's own, and a
      // will-navigate listener can stop it. Frames, pictures and the host's own load pass on. The
      // listener has to decide synchronously, since defaultPrevented is read right after emit.
      const ownMove = request.isNavigationRequest() && request.frame() === this.page?.mainFrame() && !this.loading
      if (!ownMove) return route.continue()
      const event = Object.assign(new HostEvent(), { url: request.url() })
      this.emit('will-navigate', event)
      return event.defaultPrevented ? route.abort() : route.continue()
    })
    this.use(context.pages()[0] ?? (await context.newPage()))
  }

  private hear(input: PageInput): void {
    switch (input.type) {
      case 'key':
        this.emit('before-input-event', new HostEvent(), input.input)
        return
      case 'click':
        this.emit('before-mouse-event', new HostEvent(), { type: 'mouseDown' })
        return
      case 'blur':
        this.window.emit('blur')
        return
      case 'accelerator': {
        // Close and quit go by role, and other items run their click; an accelerator that the
        // present menu lacks does nothing.
        const item = menuKeys().get(input.accelerator)
        if (item?.role === 'close') this.window.close()
        else if (item?.role === 'quit') app.quit()
        else item?.click()
      }
    }
  }

  private use(page: Page): void {
    this.page = page
    page.on('load', () => {
      this.loading = false
      this.emit('did-finish-load')
    })
    page.on('domcontentloaded', () => this.emit('dom-ready'))
    page.on('crash', () => {
      this.loading = true
      this.emit('render-process-gone', new HostEvent(), { reason: 'crashed', exitCode: 1 })
    })
    void watchForHang(page, () => this.emit('unresponsive'))
    page.on('popup', async (popup) => {
      // Playwright reports a popup once it exists, so denying means closing it again rather than
      // keeping it from opening.
      const { action } = this.openHandler({ url: popup.url() } as Parameters<OpenHandler>[0])
      if (action === 'deny') await popup.close()
    })
    page.on('close', () => {
      // replacePage puts the fresh page in this.page before it closes the dead one, whose close
      // event then leaves the window alone.
      if (page === this.page) void this.window.ended()
    })
  }

  async load(url: string): Promise<void> {
    this.loading = true
    await this.page?.goto(url)
  }

  /** A page whose process died is beyond use: a fresh one takes its place. */
  async replacePage(): Promise<void> {
    const dead = this.page
    const url = this.getURL()
    if (!this.context) return
    const fresh = await this.context.newPage()
    // The page can tell that it was reloaded, so the fresh one first stands empty at the same address.
    await fresh.route(url, (route) => route.fulfill({ contentType: 'text/html', body: '' }), { times: 1 })
    // The page's route answers once with the empty document, so the later reload reaches the real
    // one. Until use is called, the fresh page has no listeners here, and this first load raises
    // no did-finish-load.
    await fresh.goto(url)
    this.loading = true
    this.use(fresh)
    await dead?.close()
    await fresh.reload()
  }

  reload(): void {
    this.replacePage().catch((error: unknown) => console.error('[host] could not reload the page:', error))
  }

  forcefullyCrashRenderer(): void {
    if (!this.context) return
    killRenderers(this.context).catch((error: unknown) => console.error('[host] could not end the page:', error))
  }

  send(channel: string, payload: unknown): void {
    // Encoding at once fixes the payload as it is now and throws to the caller for what the wire
    // can't carry, such as a function or a Map. The delivery alone waits its turn.
    const text = nodeWire.encode(payload)
    this.sending = this.sending
      .then(async () => {
        for (let start = 0; start < text.length; start += SLICE) {
          // The channel goes with the last slice and null with the others, which tells the page
          // when the text is whole. If SLICE were 4, ten characters would go as 4, 4 and 2, the
          // channel with the 2.
          const last = start + SLICE >= text.length
          await this.page?.evaluate(
            ([name, slice, end]) => {
              // This function runs in the page, where the constants of this module don't exist;
              // the name, slice and channel therefore come as arguments.
              const receive = (window as unknown as Record<string, unknown>)[name] as (...args: unknown[]) => void
              receive(slice, end)
            },
            [RECEIVE, text.slice(start, start + SLICE), last ? channel : null] as const
          )
        }
      })
      .catch(() => {
        // The page went away; what it missed it asks for when it is back.
      })
  }

  downloadURL(url: string): void {
    download(url, (item) => this.session.emit('will-download', new HostEvent(), item, this)).catch((error: unknown) =>
      console.error('[host] could not download:', error)
    )
  }

  async copyText(text: string): Promise<void> {
    await this.context?.grantPermissions(['clipboard-write'])
    await this.page?.evaluate((value) => navigator.clipboard.writeText(value), text)
  }

  getURL(): string {
    return this.page?.url() ?? ''
  }

  isLoadingMainFrame(): boolean {
    return this.loading
  }

  isDestroyed(): boolean {
    return this.window.isDestroyed()
  }

  setWindowOpenHandler(handler: OpenHandler): void {
    this.openHandler = handler
  }
}

/** One Chromium window. The host has one at a time; the application never has more. */
export class BrowserWindow extends EventEmitter {
  static getAllWindows(): BrowserWindow[] {
    return [...openWindows] as BrowserWindow[]
  }

  static getFocusedWindow(): BrowserWindow | null {
    return BrowserWindow.getAllWindows()[0] ?? null
  }

  static fromWebContents(contents: unknown): BrowserWindow | null {
    return BrowserWindow.getAllWindows().find(({ webContents }) => webContents === contents) ?? null
  }

  readonly webContents: HostContents
  private readonly launched: Promise<BrowserContext>
  private destroyed = false
  private visible = false

  constructor(options: BrowserWindowConstructorOptions = {}) {
    super()
    // The contents exist and the window is registered before the announcement, so a listener can
    // already find the window through fromWebContents. Chromium starts after the listeners have
    // run.
    this.webContents = new HostContents(this, options.webPreferences?.preload)
    openWindows.add(this)
    app.emit('web-contents-created', new HostEvent(), this.webContents)
    this.launched = this.launch(options)
  }

  private async launch({ width = 800, height = 600 }: BrowserWindowConstructorOptions): Promise<BrowserContext> {
    const context = await launchChromium({
      profile: join(app.getPath('userData'), 'Chromium'),
      headless: process.env.PELLIWICK_HEADLESS === '1',
      width,
      height,
      switches: chromiumSwitches()
    }).catch(endWithoutWindow)
    await this.webContents.attach(context)
    this.webContents.once('dom-ready', () => this.emit('ready-to-show'))
    return context
  }

  async loadURL(url: string): Promise<void> {
    await this.launched
    await this.webContents.load(url)
  }

  /** Asks the window to close, as its user would. */
  close(): void {
    const event = new HostEvent()
    this.emit('close', event)
    if (!event.defaultPrevented) void this.ended()
  }

  /** The window is gone, by whichever way. */
  async ended(): Promise<void> {
    // Both close and the page's own close event lead here, and closing the context closes the page
    // too. Setting the flag before the first await lets the second call return. The window leaves
    // openWindows early, so that the size tells whether it was the last; closed comes before
    // window-all-closed.
    if (this.destroyed) return
    this.destroyed = true
    openWindows.delete(this)
    this.webContents.emit('destroyed')
    await (await this.launched).close().catch(() => {})
    this.emit('closed')
    if (openWindows.size === 0) app.emit('window-all-closed')
  }

  show(): void {
    // Kept for isVisible to report; Chromium's window itself isn't touched.
    this.visible = true
  }

  hide(): void {
    this.visible = false
  }

  focus(): void {
    void this.webContents.emit('focus')
    app.emit('browser-window-focus', {}, this)
  }

  isDestroyed(): boolean {
    return this.destroyed
  }

  isVisible(): boolean {
    return this.visible
  }

  isMinimized(): boolean {
    return false
  }

  restore(): void {}

  isFullScreen(): boolean {
    return false
  }

  setFullScreen(): void {}
  setBackgroundColor(): void {}
  setTitleBarOverlay(): void {}
}
