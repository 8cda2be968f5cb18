import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { MailAccount } from '../../shared/mail-account.ts'
import { useApp } from '../state/app.ts'
import { useUi } from '../state/ui.ts'
import { PelliwickDB } from '../store/database.ts'
import { toRow } from '../store/message-row.ts'
import { remapReferences } from '../store/remap-references.ts'
import { makeMessage } from '../testing/make-message.ts'
import { startSending } from '../testing/start-sending.ts'
import { useCompose } from './compose-store.ts'
import { createDraft } from './create-draft.ts'
import { flushDraftPersistence, startDraftPersistence } from './draft-persistence.ts'

const compose = () => useCompose.getState()
const picked = (filename: string) =>
  ({ id: filename, kind: 'file', filename, contentType: '', size: 1, content: new Uint8Array(1) }) as const

let database: PelliwickDB
let stop: () => void
const toasts = () => useUi.getState().toasts.map(({ message }) => message)
const stored = async () => {
  await flushDraftPersistence()
  return database.drafts.toArray()
}
/** What happens when the page ends at this moment and starts again. */
const restart = async () => {
  await flushDraftPersistence()
  stop()
  compose().close()
  useUi.setState({ toasts: [] })
  stop = await startDraftPersistence(database)
}

beforeEach(async () => {
  useApp.getState().setAccounts([{ id: 'a', email: 'me@example.org' } as MailAccount])
  useUi.setState({ toasts: [] })
  database = new PelliwickDB(crypto.randomUUID())
  stop = await startDraftPersistence(database)
})
afterEach(async () => {
  stop()
  compose().close()
  await flushDraftPersistence()
  database.close()
})

test('a draft comes back after a restart, and goes on naming the files that it lacks', async () => {
  const draft = createDraft('a')
  compose().open({ ...draft, sourceMailId: 'mail' })
  compose().setBody('<p>Hello</p>', 'Hello')
  compose().addAttachments(draft.id, [picked('plan.pdf'), picked('photo.jpg')])
  await restart()
  expect(compose().draft).toMatchObject({ id: draft.id, html: '<p>Hello</p>', attachments: [] })
  expect(useUi.getState().selectedMailId).toBe('mail')
  expect(toasts()).toEqual(['Draft restored. Attach plan.pdf, photo.jpg again before sending.'])

  compose().addAttachments(draft.id, [picked('photo.jpg')])
  compose().removeAttachment('photo.jpg')
  await restart()
  expect(toasts()).toEqual(['Draft restored. Attach plan.pdf again before sending.'])
  compose().addAttachments(draft.id, [picked('plan.pdf')])
  expect(compose().draft).not.toHaveProperty('missingFiles')
})

test('the newest draft of an account that is still there comes back, the others when it is closed', async () => {
  // As an earlier version stored it.
  const { attachments: _, showBcc: __, ...saved } = { ...createDraft('a'), bcc: 'ann@example.org' }
  await database.drafts.bulkPut([
    { ...saved, id: 'old', updatedAt: 1 },
    { ...saved, id: 'new', updatedAt: 2 },
    { ...saved, id: 'removed', accountId: 'gone', updatedAt: 3 }
  ])
  await restart()
  expect(compose().draft).toMatchObject({ id: 'new', attachments: [], showBcc: true })
  expect((await stored()).map(({ id }) => id).sort()).toEqual(['new', 'old', 'removed'])
  compose().close()
  await expect.poll(() => compose().draft?.id).toBe('old')
  compose().close()
  expect((await stored()).map(({ id }) => id)).toEqual(['removed'])
})

test('a closed or replaced draft is forgotten, unless it was on its way', async () => {
  const [first, second, third] = [createDraft('a'), createDraft('a'), createDraft('a')]
  compose().open(first)
  compose().open(second)
  expect((await stored()).map(({ id }) => id)).toEqual([second.id])
  startSending()
  compose().open(third)
  expect(await stored()).toHaveLength(2)
  compose().close()
  expect((await stored()).map(({ id }) => id)).toEqual([second.id])
})

test('changes that come faster than the disk are written once, with the last one in force', async () => {
  const put = vi.spyOn(database.drafts, 'put')
  compose().open(createDraft('a'))
  await flushDraftPersistence()
  const replacement = createDraft('a')
  compose().open(replacement)
  for (let count = 1; count <= 50; count++) compose().setBody('', 'x'.repeat(count))
  expect(await stored()).toMatchObject([{ id: replacement.id, text: 'x'.repeat(50) }])
  expect(put).toHaveBeenCalledTimes(2)
})

test('what the AI is still writing is never kept in place of the user’s own text', async () => {
  compose().open({ ...createDraft('a'), text: 'mine' })
  compose().setAi({ status: 'streaming', requestId: 'r', before: { html: '', text: 'mine' } })
  compose().replaceBody('', 'half a sen')
  expect(await stored()).toMatchObject([{ text: 'mine' }])
  compose().setAi({ status: 'idle', before: null })
  expect(await stored()).toMatchObject([{ text: 'half a sen' }])
})

test('what is written after a start at which the drafts couldn’t be read is kept', async () => {
  vi.spyOn(database.drafts, 'orderBy').mockImplementationOnce(() => {
    throw new DOMException('No space left on device', 'QuotaExceededError')
  })
  await restart()
  compose().open({ ...createDraft('a'), text: 'Dear Ann' })
  expect(await stored()).toMatchObject([{ text: 'Dear Ann' }])
})

test('a disk that fails is reported once, until it has worked again', async () => {
  const put = vi.spyOn(database.drafts, 'put')
  const type = async (text: string) => {
    compose().setBody('', text)
    await flushDraftPersistence()
  }
  compose().open(createDraft('a'))
  await flushDraftPersistence()
  put.mockRejectedValue(new Error('The disk is full.'))
  await type('a')
  await type('b')
  expect(toasts()).toEqual(['The disk is full.'])
  put.mockRestore()
  await type('c')
  vi.spyOn(database.drafts, 'put').mockRejectedValue('no reason')
  await type('d')
  expect(toasts()).toEqual(['The disk is full.', 'Could not save your draft.'])
})

test('the draft follows its mail to another folder', async () => {
  const gmail = { gmailMessageId: 'g', uid: 0, uidValidity: 0 }
  const source = toRow(makeMessage({ ...gmail, accountId: 'a', id: 'in the inbox' }))
  const target = { ...source, id: 'in the archive', folder: 'Archive', gmailThreadId: 'thread' }
  compose().open({ ...createDraft('a'), mode: 'reply', sourceMailId: source.id })
  startSending()
  await database.transaction('rw', database.tables, async () => remapReferences(database, [{ source, target }]))
  const moved = { sourceMailId: 'in the archive', gmailThreadId: 'thread' }
  await expect.poll(() => compose().draft).toMatchObject(moved)
  expect(await stored()).toMatchObject([moved])
})
