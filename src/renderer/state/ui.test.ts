import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { NO_SELECTION } from './selection.ts'
import { useUi } from './ui.ts'

const initial = useUi.getState()
const ui = () => useUi.getState()
beforeEach(() => {
  vi.useFakeTimers()
  useUi.setState(initial, true)
  ui().setVisibleIds(['a', 'b', 'c'])
})
afterEach(() => {
  vi.useRealTimers()
})

test('stepping turns round at the ends and goes on from the last mail after the reader has closed', () => {
  ui().selectAdjacent(1)
  expect(ui().selectedMailId).toBe('a')
  ui().selectMail('c')
  ui().selectAdjacent(1)
  expect(ui().selectedMailId).toBe('b')
  ui().selectMail(null)
  ui().selectAdjacent(1)
  expect(ui().selectedMailId).toBe('c')
  ui().setVisibleIds(['c'])
  ui().selectAdjacent(1)
  expect(ui().selectedMailId).toBeNull()
})

test.each([
  [1, ['new', 'a', 'c'], 'c'],
  [-1, ['new', 'a', 'c'], 'a'],
  [1, ['new', 'a'], 'a'],
  [-1, ['c'], 'c']
] as const)('a step of %i from a mail that has left the list, which is now %j, opens %s', (direction, ids, opened) => {
  ui().selectMail('b')
  ui().setVisibleIds(['a', 'c'])
  ui().setVisibleIds(ids)
  ui().selectAdjacent(direction)
  expect(ui().selectedMailId).toBe(opened)
})

test('a notice of work stays until that ends, well or not', async () => {
  const work = Promise.withResolvers()
  const told = ui().toastDuring('Moving…', () => work.promise)
  vi.advanceTimersByTime(60_000)
  expect(ui().toasts).toHaveLength(1)
  work.reject(new Error('Full.'))
  await expect(told).rejects.toThrow('Full.')
  expect(ui().toasts).toEqual([])
})

test('a click opens a mail, or checks it once something is checked', () => {
  ui().clickMail('a', { shift: false, toggle: false })
  ui().clickMail('b', { shift: false, toggle: true })
  ui().clickMail('c', { shift: false, toggle: false })
  expect(ui().selectedMailId).toBe('a')
  expect([...ui().checked.ids]).toEqual(['b', 'c'])
  ui().toggleChecked('gone')
  expect(ui().checked.ids.size).toBe(2)
})

test('the same view again starts the list afresh; tab and filter stay', () => {
  ui().setTab('unread')
  ui().selectMail('a')
  ui().setSearch('invoice')
  ui().toggleChecked('b')
  ui().setView(ui().view)
  expect(ui()).toMatchObject({ selectedMailId: null, search: '', checked: NO_SELECTION, tab: 'unread' })
})

test('three toasts at most, each for five seconds', () => {
  const first = ui().pushToast({ message: '1' })
  vi.advanceTimersByTime(1000)
  for (const message of ['2', '3', '4']) ui().pushToast({ message })
  expect(ui().toasts.map(({ message }) => message)).toEqual(['2', '3', '4'])
  ui().dismissToast(first)
  vi.advanceTimersByTime(4999)
  expect(ui().toasts).toHaveLength(3)
  vi.advanceTimersByTime(1)
  expect(ui().toasts).toEqual([])
})

test('errors push out no button, and stand as a fourth notice where all three have one', () => {
  const action = { label: 'Undo', run() {} }
  const shown = () => ui().toasts.map(({ message }) => message)
  ui().pushToast({ message: 'a', action })
  for (const message of ['1', '2', '3']) ui().pushToast({ message, tone: 'error' })
  expect(shown()).toEqual(['a', '2', '3'])
  vi.advanceTimersByTime(5000)
  for (const message of ['a', 'b', 'c']) ui().pushToast({ message, action })
  for (const message of ['1', '2']) ui().pushToast({ message, tone: 'error' })
  expect(shown()).toEqual(['a', 'b', 'c', '2'])
})

test('a notice that stays waits to be closed, whatever comes', () => {
  const id = ui().pushToast({ message: 'Not delivered', tone: 'error', stays: true })
  for (const message of ['1', '2', '3', '4']) ui().pushToast({ message })
  expect(ui().toasts.map(({ message }) => message)).toEqual(['Not delivered', '3', '4'])
  vi.advanceTimersByTime(60_000)
  expect(ui().toasts.map(({ message }) => message)).toEqual(['Not delivered'])
  ui().dismissToast(id)
  expect(ui().toasts).toEqual([])
})

test('an error that comes again takes the place of the first, for a time of its own', () => {
  ui().pushToast({ message: 'No network.', tone: 'error' })
  vi.advanceTimersByTime(4000)
  ui().pushToast({ message: 'No network.', tone: 'error' })
  expect(ui().toasts).toHaveLength(1)
  vi.advanceTimersByTime(4000)
  expect(ui().toasts).toHaveLength(1)
})

test('settings open where they were, and a width that stays changes nothing', () => {
  ui().openSettings('about', 'x')
  ui().closeSettings()
  ui().openSettings()
  expect(ui().settings).toEqual({ open: true, tab: 'about' })
  const { paneWidths } = ui()
  ui().setPaneWidth('list', 360.2)
  expect(ui().paneWidths).toBe(paneWidths)
})
