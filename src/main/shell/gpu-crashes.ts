/*
 * Keeps a count of GPU process crashes across runs and derives from it how much GPU use to give up
 * at a start. `countGpuCrash` writes the record to the store, `gpuFallback` reads such a record,
 * and `applyGpuFallback` carries out the result. Counting and choosing share `recentCrashes`, so
 * both agree on when a run of crashes has lapsed.
 */
import type { App, Details } from 'electron'
import type { JsonStore } from '../storage/json-store.ts'

const GPU_CRASH_WINDOW_MS = 86_400_000
const COMPOSITING_OFF_AFTER = 2
const ACCELERATION_OFF_AFTER = 5

export interface GpuCrashRecord {
  readonly count: number
  readonly lastAt: number
}

export type GpuCrashStore = JsonStore<{ gpu: GpuCrashRecord }>
/**
 * `disable-gpu-compositing` is handed to Chromium as a switch, so its spelling matters.
 */
export type GpuFallback = 'none' | 'disable-gpu-compositing' | 'disable-hardware-acceleration'

/** The length of the present run of crashes, each less than a day after the one before. */
function recentCrashes(record: unknown, now: number): number {
  // The record is taken as unknown: a missing or malformed one counts as no crashes instead of
  // failing.
  const { count, lastAt } = (record ?? {}) as { readonly count?: unknown; readonly lastAt?: unknown }
  if (typeof count !== 'number' || typeof lastAt !== 'number') return 0
  if (!Number.isFinite(count) || !Number.isFinite(lastAt) || lastAt <= 0) return 0
  return now - lastAt < GPU_CRASH_WINDOW_MS ? Math.max(0, count) : 0
}

export function recordGpuCrash(record: unknown, now: number): GpuCrashRecord {
  // After a lapsed run this starts again at 1.
  return { count: recentCrashes(record, now) + 1, lastAt: now }
}

export function gpuFallback(record: unknown, now: number): GpuFallback {
  const crashes = recentCrashes(record, now)
  // The higher threshold comes first: 2 to 4 crashes turn off compositing, 5 or more all
  // acceleration.
  if (crashes >= ACCELERATION_OFF_AFTER) return 'disable-hardware-acceleration'
  return crashes >= COMPOSITING_OFF_AFTER ? 'disable-gpu-compositing' : 'none'
}

/** Has to happen before the platform is ready. */
export function applyGpuFallback(app: App, fallback: GpuFallback): void {
  if (fallback === 'none') return
  console.warn(`[app] after repeated GPU crashes, starting with ${fallback}.`)
  if (fallback === 'disable-hardware-acceleration') app.disableHardwareAcceleration()
  else app.commandLine.appendSwitch(fallback)
}

/** Counts the crash for the next start; this run goes on as it is. */
export function countGpuCrash(details: Details, crashes: GpuCrashStore | null, now = Date.now()): void {
  if (details.type !== 'GPU' || details.reason === 'clean-exit') return
  console.error(`[app] the GPU process is gone (${details.reason}, exit code ${details.exitCode}).`)
  // A store that fails costs only the count; the error is logged and goes no further.
  try {
    crashes?.set('gpu', recordGpuCrash(crashes.get('gpu'), now))
  } catch (error) {
    console.error('[app] could not record the GPU crash.', error)
  }
}
