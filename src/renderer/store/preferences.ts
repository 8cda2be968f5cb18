import { useApp } from '../state/app.ts'
import { migratePrefs, type Prefs, readPrefs } from '../state/preferences.ts'
import { toastError } from '../state/toast-error.ts'
import { useUi } from '../state/ui.ts'
import { db } from './database.ts'

const KEY = 'prefs'
/** A database that is slow to open must not keep the window empty. */
const FIRST_PAINT_WAIT_MS = 200

/** Whether the window knows the stored record. Until then a change must not replace it with defaults. */
let loaded = false

export async function loadPrefs(desktopOs?: string): Promise<Prefs> {
  const entry = await db.prefs.get(KEY)
  loaded = true
  return readPrefs(entry?.value, desktopOs)
}

/** Shows the change at once, then stores the whole record. */
export async function updatePrefs(patch: Partial<Prefs>): Promise<void> {
  const { prefs, setPrefs } = useApp.getState()
  const changed = { ...prefs, ...patch }
  setPrefs(changed)
  if (loaded) {
    await db.prefs.put({ key: KEY, value: changed })
    return
  }
  await db.transaction('rw', db.prefs, async () => {
    const stored = await db.prefs.get(KEY)
    await db.prefs.put({ key: KEY, value: { ...migratePrefs(stored?.value), ...patch } })
  })
}

/** For a control of the settings: the new value stays in the window, and the user learns that it won't last. */
export function saveSetting(patch: Partial<Prefs>): void {
  updatePrefs(patch).catch((error: unknown) => toastError(error, 'Could not save the setting.'))
}

/** Resolves when the window can be drawn with sidebar and panes where they will stay, or has waited long enough. */
export async function showPrefsFirst(loading: Promise<Prefs>): Promise<void> {
  const tooLate = new Promise<undefined>((resolve) => setTimeout(resolve, FIRST_PAINT_WAIT_MS))
  const prefs = await Promise.race([loading.catch(() => undefined), tooLate])
  if (!prefs) return
  useApp.getState().setPrefs(prefs)
  useUi.setState({ sidebarCollapsed: prefs.sidebarCollapsed, paneWidths: prefs.paneWidths })
}

/** Puts the preferences to use once they are there, and keeps sidebar and panes in them from then on. */
export function applyPrefsOnceLoaded(loading: Promise<Prefs>): () => void {
  let stops: readonly (() => void)[] = []
  let stopped = false
  const drawn = useUi.getState().sidebarCollapsed
  loading.then(
    (prefs) => {
      useApp.getState().setPrefs(prefs)
      if (stopped) return
      const { sidebarCollapsed } = useUi.getState()
      stops = [persistSidebar(prefs.sidebarCollapsed), persistPaneWidths(prefs.paneWidths)]
      // The user was quicker than the database.
      if (sidebarCollapsed !== drawn) useUi.setState({ sidebarCollapsed })
    },
    () => {
      // Start-up reports it.
    }
  )
  return () => {
    stopped = true
    for (const stop of stops) stop()
  }
}

export function persistSidebar(collapsed: boolean): () => void {
  // Set before watching, or loading it would save it.
  useUi.setState({ sidebarCollapsed: collapsed })
  return useUi.subscribe(({ sidebarCollapsed }, previous) => {
    if (sidebarCollapsed === previous.sidebarCollapsed) return
    updatePrefs({ sidebarCollapsed }).catch((error: unknown) =>
      toastError(error, 'Could not save the sidebar setting.')
    )
  })
}

export function persistPaneWidths(widths: Prefs['paneWidths']): () => void {
  useUi.setState({ paneWidths: widths })
  return useUi.subscribe(({ paneWidths }, previous) => {
    if (paneWidths === previous.paneWidths) return
    updatePrefs({ paneWidths }).catch((error: unknown) => toastError(error, 'Could not save the pane sizes.'))
  })
}
