import type { App, BrowserWindow } from 'electron'

const QUIT_CLEANUP_TIMEOUT_MS = 5000

export interface WindowLifecycle {
  /** Gives the window its system's way of closing. */
  manage(window: ManagedWindow): void
  isQuitting(): boolean
  /** Cleans up, within bounds, before an update takes the program's place. */
  prepareForInstall(): Promise<void>
  /** The computer shuts down or the user logs out: nothing may hold that up. */
  systemShutdown(): void
}

export type ManagedWindow = Pick<BrowserWindow, 'on' | 'once' | 'hide' | 'isFullScreen' | 'setFullScreen'>

interface LifecycleOptions {
  readonly platform: NodeJS.Platform
  readonly app: Pick<App, 'on' | 'quit'>
  readonly cleanup: () => Promise<void>
  readonly timeoutMs?: number
  readonly log?: (...line: unknown[]) => void
}

/**
 * Decides how the program quits and its windows close. On macOS a quit waits a little for the cleanup
 * and a closed window is only hidden; elsewhere a quit never waits.
 */
export function createWindowLifecycle(options: LifecycleOptions): WindowLifecycle {
  const { platform, app, cleanup, timeoutMs = QUIT_CLEANUP_TIMEOUT_MS, log = console.warn } = options
  let quitting = false
  let finalQuit = false
  let cleanupRun: Promise<void> | null = null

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
      if (platform !== 'darwin') return
      window.on('close', (event) => {
        if (quitting) return
        event.preventDefault()
        if (window.isFullScreen()) {
          // A window hidden in full screen leaves an empty black space behind.
          window.once('leave-full-screen', () => window.hide())
          window.setFullScreen(false)
        } else {
          window.hide()
        }
      })
    },
    isQuitting: () => quitting,
    async prepareForInstall() {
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
