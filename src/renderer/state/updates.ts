/*
 * Mirrors the main process's update state in a zustand store and turns changes of it into toasts.
 * States come pushed through the listener or as answers to requests, and both ways end in
 * applyUpdateState, which replaces the stored state and then decides whether to announce. The
 * counter and the announced versions live outside the store, so changing them draws nothing again.
 */
import { create } from 'zustand'
import type { UpdateState } from '../../bridge/system.ts'
import { getBridge } from './bridge.ts'
import { toastError } from './toast-error.ts'
import { useUi } from './ui.ts'

interface UpdatesState {
  /** Null until the main process has told. */
  readonly update: UpdateState | null
}

export const useUpdates = create<UpdatesState>()(() => ({ update: null }))

/** Counts the states taken in, so that an old answer can tell that it is late. */
let revision = 0
let announcedReady: string | null = null
let announcedAvailable: string | null = null

/** A downloaded update waits for the next start. */
export function useUpdateReady(): boolean {
  // Before the first state has come, the optional chain gives undefined and the answer is false.
  return useUpdates(({ update }) => update?.status.phase === 'downloaded')
}

export function listenForUpdateEvents(): () => void {
  return getBridge().system.updates.onStateChange(applyUpdateState)
}

export async function loadUpdateState(): Promise<void> {
  const asked = revision
  try {
    const state = await getBridge().system.updates.getState()
    // If an event raises the revision from 0 to 1 while this request waits, the event's state is
    // kept and the answer dropped.
    if (revision === asked) applyUpdateState(state)
  } catch (error) {
    console.error('[pelliwick] Could not load update settings.', error)
  }
}

export function setAutoDownloadUpdates(enabled: boolean): Promise<void> {
  return ask(() => getBridge().system.updates.setAutoDownload(enabled), 'Could not save update settings.')
}

export function checkForAppUpdates(): Promise<void> {
  return ask(() => getBridge().system.updates.check(), 'Could not check for updates.')
}

export function downloadAppUpdate(): Promise<void> {
  return ask(() => getBridge().system.updates.download(), 'Could not download the update.')
}

export async function installAppUpdate(): Promise<void> {
  try {
    await getBridge().system.updates.install()
  } catch (error) {
    toastError(error, 'Could not restart to install the update.')
  }
}

/**
 * Failures end here as toasts, so the promise resolves either way and callers need no catch.
 */
async function ask(request: () => Promise<UpdateState>, fallback: string): Promise<void> {
  try {
    applyUpdateState(await request())
  } catch (error) {
    toastError(error, fallback)
  }
}

/** Takes in a state, and tells of each new version once. */
export function applyUpdateState(state: UpdateState): void {
  revision++
  useUpdates.setState({ update: state })

  const { status } = state
  if (status.phase === 'downloaded' && status.version !== announcedReady) {
    announcedReady = status.version
    announce(`Pelliwick ${status.version} is ready to install.`, 'Restart', () => void installAppUpdate())
  }
  // With automatic download on, nothing is said at this phase; the toast comes once the version is
  // downloaded.
  if (status.phase === 'available' && !state.autoDownload && status.version !== announcedAvailable) {
    announcedAvailable = status.version
    announce(`Pelliwick ${status.version} is available.`, 'View', () => useUi.getState().openSettings('about'))
  }
}

function announce(message: string, label: string, run: () => void): void {
  const { settings, pushToast } = useUi.getState()
  // The About page says it already.
  if (settings.open && settings.tab === 'about') return
  pushToast({ message, action: { label, run } })
}
