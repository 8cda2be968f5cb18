const VISIBLE_SYNC_INTERVAL_MS = 120_000
const HIDDEN_SYNC_INTERVAL_MS = 300_000
/** A window that gets the focus again so soon shows nothing out of date. */
const FOCUS_REFRESH_GAP_MS = 15_000
const MIN_EARLY_REFRESH_MS = 5000

const earlyListeners = new Set<(delayMs: number) => void>()

/** Brings the next refresh forward, for mail that a sync had to leave for later. */
export function refreshIn(delayMs: number): void {
  for (const listener of earlyListeners) listener(Math.max(delayMs, MIN_EARLY_REFRESH_MS))
}

/**
 * Refreshes at intervals, when the user comes back and when the network does. The first refresh comes one
 * interval after the start.
 */
export function startSyncSchedule(refresh: () => Promise<void>): () => void {
  let lastRun = Date.now()
  let timer: ReturnType<typeof setTimeout> | undefined
  let early: ReturnType<typeof setTimeout> | undefined

  const arm = () => {
    clearTimeout(timer)
    const interval = document.visibilityState === 'visible' ? VISIBLE_SYNC_INTERVAL_MS : HIDDEN_SYNC_INTERVAL_MS
    // A clock that was set back must not put mail off.
    timer = setTimeout(run, Math.min(interval, Math.max(0, lastRun + interval - Date.now())))
  }
  const run = () => {
    lastRun = Date.now()
    clearTimeout(early)
    arm()
    refresh().catch((error: unknown) => console.error('[sync]', error))
  }
  const onFocus = () => {
    if (Math.abs(Date.now() - lastRun) >= FOCUS_REFRESH_GAP_MS) run()
  }
  const onEarly = (delayMs: number) => {
    clearTimeout(early)
    early = setTimeout(run, delayMs)
  }

  arm()
  earlyListeners.add(onEarly)
  window.addEventListener('focus', onFocus)
  window.addEventListener('online', run)
  document.addEventListener('visibilitychange', arm)
  return () => {
    clearTimeout(timer)
    clearTimeout(early)
    earlyListeners.delete(onEarly)
    window.removeEventListener('focus', onFocus)
    window.removeEventListener('online', run)
    document.removeEventListener('visibilitychange', arm)
  }
}
