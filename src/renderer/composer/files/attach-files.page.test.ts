import { afterEach, beforeEach, expect, test } from 'vitest'
import { useUi } from '../../state/ui.ts'
import { startSending } from '../../testing/start-sending.ts'
import { useCompose } from '../compose-store.ts'
import { createDraft } from '../create-draft.ts'
import { attachFiles, isAttaching } from './attach-files.ts'

const MB = 1024 * 1024
const compose = () => useCompose.getState()
const attached = () => compose().draft?.attachments.map(({ filename }) => filename)
const toasts = () => useUi.getState().toasts.map(({ message }) => message)
const file = (name: string, size = 1) => new File([new Uint8Array(size)], name)
const files = (count: number) => Array.from({ length: count }, (_, index) => file(`${index}`))

/** A file that turns out otherwise than its entry said. */
const surprising = (name: string, read: () => Promise<ArrayBuffer>) => Object.assign(file(name), { arrayBuffer: read })

beforeEach(() => {
  useUi.setState({ toasts: [] })
  compose().open(createDraft('a'))
})
afterEach(() => compose().close())

test('files beyond the limits are named, and don’t keep smaller ones out', async () => {
  await attachFiles([file('film.mov', 30 * MB), file('か\u3099.txt')])
  expect(attached()).toEqual(['が.txt'])
  await attachFiles(files(23))
  expect(attached()).toHaveLength(20)
  expect(toasts()).toEqual([
    'film.mov is too large. Attachments can add up to 25 MB per message.',
    'You can attach up to 20 files to one message. (3 more not attached)'
  ])
})

test('a folder and a file that can’t be read are told in one notice', async () => {
  const locked = surprising('locked.txt', () => Promise.reject(new Error('no access')))
  await attachFiles([locked, file('note.txt')], 1)
  expect(attached()).toEqual(['note.txt'])
  expect(toasts()).toEqual(['Folders can’t be attached. Compress the folder first. (1 more not attached)'])
})

test('what was read counts, not what the system said before', async () => {
  await attachFiles([surprising('log.txt', async () => new ArrayBuffer(26 * MB))])
  expect(attached()).toEqual([])
  expect(toasts()).toEqual(['log.txt is too large. Attachments can add up to 25 MB per message.'])
})

test('files never reach a draft that they were not picked for', async () => {
  const reading = attachFiles([file('note.txt')])
  expect(isAttaching()).toBe(true)
  compose().open(createDraft('a'))
  await reading
  expect(isAttaching()).toBe(false)
  expect(attached()).toEqual([])

  startSending()
  await attachFiles([file('note.txt')])
  expect(attached()).toEqual([])
  expect(toasts()).toEqual(['The message is being sent. Attach files to a new message instead.'])
})
