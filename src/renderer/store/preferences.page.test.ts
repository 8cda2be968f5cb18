import { afterEach, expect, test, vi } from 'vitest'
import { useApp } from '../state/app.ts'
import { DEFAULT_PREFS } from '../state/preferences.ts'
import { useUi } from '../state/ui.ts'
import { clearDatabase } from '../testing/clear-database.ts'
import { db } from './database.ts'
import { applyPrefsOnceLoaded, loadPrefs, updatePrefs } from './preferences.ts'

const stored = async () => (await db.prefs.get('prefs'))?.value

afterEach(async () => {
  vi.restoreAllMocks()
  useApp.setState({ prefs: DEFAULT_PREFS })
  await clearDatabase()
})

// First in the file: from the first successful read on, the window knows the record.
test('a change made when the settings could not be read keeps all others', async () => {
  const record = { version: 2, notifyNewMail: false, sidebarCollapsed: false, ofALaterVersion: 1 }
  await db.prefs.put({ key: 'prefs', value: record })
  vi.spyOn(db.prefs, 'get').mockRejectedValueOnce(new Error('The disk is busy.'))
  await expect(loadPrefs()).rejects.toThrow()

  await updatePrefs({ loadRemoteImages: false })

  expect(useApp.getState().prefs.loadRemoteImages).toBe(false)
  expect(await stored()).toEqual({ ...record, loadRemoteImages: false })
})

test('sidebar and panes are saved as they change, and not as they are loaded', async () => {
  await db.prefs.put({ key: 'prefs', value: { version: 2, sidebarCollapsed: false, paneWidths: { list: 500 } } })
  const writes = vi.spyOn(db.prefs, 'put')
  const loading = loadPrefs()
  const stop = applyPrefsOnceLoaded(loading)
  await loading
  await vi.waitFor(() => expect(useUi.getState().sidebarCollapsed).toBe(false))
  expect(writes).not.toHaveBeenCalled()

  useUi.getState().setPaneWidth('list', 420)
  useUi.getState().toggleSidebar()
  await vi.waitFor(async () =>
    expect(await stored()).toMatchObject({ sidebarCollapsed: true, paneWidths: { sidebar: 248, list: 420 } })
  )
  expect(writes).toHaveBeenCalledTimes(2)

  stop()
  useUi.getState().toggleSidebar()
  expect(writes).toHaveBeenCalledTimes(2)
})

test('a sidebar that was opened before the settings came stays open', async () => {
  useUi.setState({ sidebarCollapsed: true })
  const stop = applyPrefsOnceLoaded(loadPrefs())
  useUi.getState().toggleSidebar()
  await expect.poll(stored).toMatchObject({ sidebarCollapsed: false })
  stop()
})
