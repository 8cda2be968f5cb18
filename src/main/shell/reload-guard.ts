import type { WebContents } from 'electron'

const MAX_RELOADS = 3
const RELOAD_WINDOW_MS = 600_000

export interface ReloadGuard {
  allow(): boolean
}

/** Keeps a page that dies again and again from being reloaded for ever. */
export function createReloadGuard(now: () => number = Date.now): ReloadGuard {
  let reloads: readonly number[] = []
  return {
    allow() {
      const time = now()
      const recent = reloads.filter((reload) => time - reload < RELOAD_WINDOW_MS)
      const allowed = recent.length < MAX_RELOADS
      reloads = allowed ? [...recent, time] : recent
      return allowed
    }
  }
}

/** What is needed of a window to bring its page back. */
export interface ReloadableWindow {
  isDestroyed(): boolean
  readonly webContents: Pick<WebContents, 'on' | 'reload' | 'forcefullyCrashRenderer'>
}

/** Reloads the page when its process dies, and when it hangs: a few kilobytes of mail can take for ever to lay out. */
export function watchRenderer(
  window: ReloadableWindow,
  guard: ReloadGuard,
  log: (line: string) => void = console.error
) {
  let ended = false
  // Not the window's event of this name, which also follows a slow close.
  window.webContents.on('unresponsive', () => {
    if (window.isDestroyed()) return
    log("[app] the window's renderer does not answer; ending it.")
    ended = true
    window.webContents.forcefullyCrashRenderer()
  })
  window.webContents.on('render-process-gone', (_event, { reason, exitCode }) => {
    // What we ended we bring back, uncounted: or the fourth such mail would leave the window empty.
    const wasEnded = ended
    ended = false
    if (reason === 'clean-exit' || window.isDestroyed()) return
    const what = `(${reason}, exit code ${exitCode})`
    if (!wasEnded && !guard.allow()) {
      log(
        `[app] the window's renderer is gone again ${what}; not reloading it, after ${MAX_RELOADS} reloads in 10 minutes.`
      )
      return
    }
    log(`[app] the window's renderer is gone ${what}; reloading it.`)
    window.webContents.reload()
  })
}
