import type { App, BrowserWindow } from 'electron'
import { UserFacingError } from '../../shared/user-facing-error.ts'
import type { SendsUnderWay } from '../mail/sending/sends-under-way.ts'

const QUIT_CLEANUP_TIMEOUT_MS = 5000
/** How long a quit waits for a message of which nothing moves on the line. */
const SEND_STALL_MS = 10_000

export interface WindowLifecycle {
  /** Gives the window its system's way of closing. */
  manage(window: ManagedWindow): void
  isQuitting(): boolean
  /** The user wants the window back: a quit that waits for mail is called off. */
  stay(): void
  /** Waits for mail as a quit does and cleans up, within bounds, before an update takes the program's place. */
  prepareForInstall(): Promise<void>
  /** The computer shuts down or the user logs out: nothing may hold that up. */
  systemShutdown(): void
}

export type ManagedWindow = Pick<BrowserWindow, 'on' | 'once' | 'hide' | 'show' | 'isFullScreen' | 'setFullScreen'>

interface LifecycleOptions {
  readonly platform: NodeJS.Platform
  readonly app: Pick<App, 'on' | 'quit'>
  readonly sends: Pick<SendsUnderWay, 'busy' | 'outcome'>
  readonly cleanup: () => Promise<void>
  readonly timeoutMs?: number
  readonly log?: (...line: unknown[]) => void
}

/**
 * Decides how the program quits and its windows close. On macOS a quit waits a little for the cleanup
 * and a closed window is only hidden; elsewhere a quit never waits for it. While mail is on its way, closing and
 * quitting only hide the window, on all systems.
 */
export function createWindowLifecycle(options: LifecycleOptions): WindowLifecycle {
  const { platform, app, sends, cleanup, timeoutMs = QUIT_CLEANUP_TIMEOUT_MS, log = console.warn } = options
  let quitting = false
  let finalQuit = false
  let cleanupRun: Promise<void> | null = null
  const windows = new Set<ManagedWindow>()
  /** Aborted when the windows are to be seen again. */
  let absence = new AbortController()

  const hideWindows = (): AbortSignal => {
    absence.abort()
    absence = new AbortController()
    for (const window of windows) hide(window, absence.signal)
    return absence.signal
  }

  /** Answers whether the program may end. When the writer has to see something, the window comes back. */
  const hideWhileSending = async (stallMs?: number): Promise<boolean> => {
    const outcome = await sends.outcome(hideWindows(), stallMs)
    if (outcome === 'trouble') {
      absence.abort()
      for (const window of windows) window.show()
    }
    return outcome === 'done' || outcome === 'stalled'
  }

  const quitAfterSending = async (): Promise<void> => {
    if (!(await hideWhileSending(SEND_STALL_MS))) return
    quitting = true
    app.quit()
  }

  /** Runs at most once in the life of the process. */
  const runCleanup = (): Promise<void> => {
    cleanupRun ??= Promise.resolve()
      .then(cleanup)
      .catch((error: unknown) => log('[app] shutdown cleanup failed; quitting anyway.', error))
    return cleanupRun
  }

  const runBoundedCleanup = async (): Promise<void> => {
    let timer: NodeJS.Timeout | undefined
    const timeout = new Promise<void>((resolve) => {
      timer = setTimeout(() => {
        log(`[app] shutdown cleanup took longer than ${timeoutMs} ms; quitting anyway.`)
        resolve()
      }, timeoutMs)
    })
    await Promise.race([runCleanup(), timeout])
    clearTimeout(timer)
  }

  app.on('before-quit', (event) => {
    if (!quitting && sends.busy) {
      event.preventDefault()
      void quitAfterSending()
      return
    }
    quitting = true
    if (platform !== 'darwin') {
      void runCleanup()
      return
    }
    if (finalQuit) return
    event.preventDefault()
    if (cleanupRun) return
    void runBoundedCleanup().then(() => {
      if (finalQuit) return
      finalQuit = true
      app.quit()
    })
  })

  return {
    manage(window) {
      windows.add(window)
      window.once('closed', () => windows.delete(window))
      window.on('close', (event) => {
        if (quitting || (platform !== 'darwin' && !sends.busy)) return
        event.preventDefault()
        void (platform === 'darwin' ? hideWhileSending() : quitAfterSending())
      })
    },
    isQuitting: () => quitting,
    stay: () => absence.abort(),
    async prepareForInstall() {
      if (sends.busy && !(await hideWhileSending(SEND_STALL_MS))) {
        throw new UserFacingError('Pelliwick did not restart because a message was being sent. Please try again.')
      }
      quitting = true
      finalQuit = true
      await runBoundedCleanup()
    },
    systemShutdown() {
      quitting = true
      finalQuit = true
      void runCleanup()
    }
  }
}

function hide(window: ManagedWindow, calledOff: AbortSignal): void {
  if (window.isFullScreen()) {
    // A window hidden in full screen leaves an empty black space behind.
    window.once('leave-full-screen', () => calledOff.aborted || window.hide())
    window.setFullScreen(false)
  } else {
    window.hide()
  }
}
