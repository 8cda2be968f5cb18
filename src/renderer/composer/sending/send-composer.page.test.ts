import { createElement } from 'react'
import { createRoot } from 'react-dom/client'
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { page } from 'vitest/browser'
import type { SendResult } from '../../../bridge/mail.ts'
import type { MailAccount } from '../../../shared/mail-account.ts'
import { UNCONFIRMED_SEND_MESSAGE } from '../../../shared/send-rules.ts'
import { createDemoBridge } from '../../demo/demo-bridge.ts'
import { ConfirmDialog } from '../../kit/confirm.tsx'
import { useApp } from '../../state/app.ts'
import { getBridge, provideDemoBridge } from '../../state/bridge.ts'
import { useUi } from '../../state/ui.ts'
import { db } from '../../store/database.ts'
import { toRow } from '../../store/message-row.ts'
import { putMessages } from '../../store/messages.ts'
import { moveMessages } from '../../sync/move-messages.ts'
import { flushPendingMoves } from '../../sync/undo-window.ts'
import { makeMessage } from '../../testing/make-message.ts'
import type { ComposeAttachment, ComposeDraft } from '../compose-draft.ts'
import { isSending, useCompose } from '../compose-store.ts'
import { createDraft, createReply } from '../create-draft.ts'
import { flushDraftPersistence, startDraftPersistence } from '../draft-persistence.ts'
import { openComposer } from '../open-composer.ts'
import { sendComposer } from './send-composer.ts'
import { sendDraft } from './send-draft.ts'

provideDemoBridge(createDemoBridge)
const send = vi.spyOn(getBridge().mail, 'send')
const compose = () => useCompose.getState()
const toasts = () => useUi.getState().toasts.map(({ message }) => message)
const open = (fields: Partial<ComposeDraft> = {}) => {
  const draft = { ...createDraft('account'), to: 'Ann Lee <ann@example.org>', text: 'Hello', ...fields }
  compose().open(draft)
  return draft
}
const answer = (fields: Partial<SendResult> = {}): SendResult => ({
  messageId: '<sent@example.org>',
  accepted: [],
  rejected: [],
  ...fields
})

let stop: () => void
beforeEach(async () => {
  useApp.getState().setAccounts([{ id: 'account', email: 'me@example.org' } as MailAccount])
  useUi.setState({ toasts: [] })
  send.mockReset().mockResolvedValue(answer())
  stop = await startDraftPersistence()
})
afterEach(async () => {
  compose().close()
  await flushDraftPersistence()
  stop()
})

const file: ComposeAttachment = {
  id: '1',
  kind: 'file',
  filename: 'a.txt',
  contentType: '',
  size: 1,
  content: new Uint8Array(1)
}

test.each<[string, Partial<ComposeDraft>]>([
  ['Invalid address: bob', { to: 'ann@example.org, bob', cc: 'cat' }],
  ['Add at least one recipient.', { to: ' ', bcc: 'ann@example.org' }],
  ['Cc can hold up to 500 recipients. Remove some and try again.', { cc: 'a@example.org,'.repeat(501) }],
  ['A subject can have up to 998 characters. Shorten it and try again.', { subject: 'x'.repeat(999) }],
  ['The message is empty.', { text: ' \n' }],
  ['You can attach up to 20 files to one message.', { attachments: Array(21).fill(file) }],
  [
    'Attachments can add up to 25 MB per message. Remove some and try again.',
    { attachments: [{ ...file, size: 25 * 1024 * 1024 }, file] }
  ]
])('"%s"', async (message, fields) => {
  open(fields)
  await sendComposer()
  expect(toasts()).toEqual([message])
  expect(send).not.toHaveBeenCalled()
  expect(isSending(compose())).toBe(false)
})

test.each<[string, Partial<ComposeDraft>]>([
  ['Message sent to Ann', { text: '', attachments: [file] }],
  ['Message sent to Bo', { text: '', attachments: [file], to: '"Lee, Bo" <bo@example.org>' }],
  ['Forwarded to ann', { mode: 'forward', text: '', to: 'ann@example.org, bob@example.org' }]
])('without a text: "%s"', async (message, fields) => {
  open(fields)
  await sendComposer()
  expect(toasts()).toEqual([message])
})

test.each<[string, Partial<ComposeDraft>]>([
  ['lost its files to a restart', { missingFiles: ['beach.jpg'] }],
  ['has a blank that the AI left', { aiAssisted: true, text: 'See you on [day].' }]
])('a message that %s leaves as it is only when the user says so', async (_, fields) => {
  const root = createRoot(document.body.appendChild(document.createElement('div')))
  onTestFinished(() => root.unmount())
  root.render(createElement(ConfirmDialog))
  open(fields)
  const first = sendComposer()
  await page.getByRole('button', { name: 'Cancel' }).click()
  await first
  expect(send).not.toHaveBeenCalled()
  const second = sendComposer()
  await page.getByRole('button', { name: 'Send' }).click()
  await second
  expect(toasts()).toEqual(['Message sent to Ann'])
})

test('a sent reply leaves nothing to restore, and its mail is marked answered', async () => {
  const mail = makeMessage()
  await putMessages(db, [mail])
  const draft = open({ mode: 'reply', sourceMailId: mail.id })
  send.mockImplementation(async () => {
    // Should the page end now, the message as it was sent comes back.
    expect(await db.drafts.get(draft.id)).toMatchObject({ text: 'Hello' })
    return answer()
  })
  let storedWhenTold: Promise<number> | undefined
  const unsubscribe = useUi.subscribe(({ toasts }) => {
    if (toasts.length > 0) storedWhenTold ??= db.drafts.count()
  })
  await sendComposer()
  unsubscribe()
  expect(compose().draft).toBeNull()
  expect(toasts()).toEqual(['Reply sent to Ann'])
  expect(await storedWhenTold).toBe(0)
  expect((await db.messages.get(mail.id))?.flags.answered).toBe(true)
})

test('who was refused is named, though the message has gone out to others', async () => {
  open({ to: 'ann@example.org, bob@example.org, cat@example.org' })
  send.mockResolvedValue(answer({ rejected: ['bob@example.org', 'cat@example.org'], refusal: '550 No such user' }))
  await sendComposer()
  expect(toasts()).toEqual([
    'Not delivered to bob@example.org, cat@example.org: the mail server refused them. The server said: 550 No such user'
  ])
  expect(compose().draft).toBeNull()
})

const storedIds = async () => {
  await flushDraftPersistence()
  return (await db.drafts.toArray()).map(({ id }) => id).sort()
}

/** Sends the open draft to a server that answers when it is told to. */
async function sendSlowly() {
  const server = Promise.withResolvers<SendResult>()
  const calls = send.mock.calls.length
  send.mockReturnValueOnce(server.promise)
  const sent = sendComposer()
  await expect.poll(() => send).toHaveBeenCalledTimes(calls + 1)
  return { ...server, sent }
}

test('another try is the same message, a corrected one is not', async () => {
  const draft = open()
  send.mockRejectedValue(new Error('The server is away.'))
  await sendComposer()
  expect(toasts()).toEqual(['The server is away.'])
  await flushDraftPersistence()
  expect(await db.drafts.get(draft.id)).not.toHaveProperty('sendingSince')
  compose().update({ showCc: true })
  await sendComposer()
  compose().setBody('', 'Hello again')
  await sendComposer()
  const [first, second, corrected] = send.mock.calls.map(([{ messageId }]) => messageId)
  expect(first).toMatch(/^<\S+@example\.org>$/)
  expect(second).toBe(first)
  expect(corrected).not.toBe(first)
})

test('a draft opened meanwhile is left alone, and the one on its way is kept until it has arrived', async () => {
  const first = open()
  const { resolve, sent } = await sendSlowly()
  await openComposer('new')
  const second = compose().draft?.id
  expect(await storedIds()).toEqual([first.id, second].sort())
  resolve(answer())
  await sent
  expect(compose().draft?.id).toBe(second)
  expect(await storedIds()).toEqual([second])
})

test('a message that fails behind another draft is named, and comes back with its files', async () => {
  const failed = open({ subject: 'Plan', attachments: [file] })
  const { reject, sent } = await sendSlowly()
  open({ text: 'Second' })
  reject(new Error('The server is away.'))
  await sent
  expect(toasts()).toEqual(['“Plan” was not sent. The server is away.'])
  compose().close()
  await expect.poll(() => compose().draft).toMatchObject({ id: failed.id, attachments: [file] })
  expect(isSending(compose())).toBe(false)
})

test('a draft that its caller keeps opens only when it may have arrived', async () => {
  const draft = { ...createDraft('account'), to: 'ann@example.org', text: 'Yes' }
  send.mockRejectedValueOnce(new Error('The server is away.'))
  expect(await sendDraft(draft, { keptByCaller: true })).toBe(false)
  expect([compose().draft, await storedIds()]).toEqual([null, []])
  send.mockRejectedValueOnce(new Error(UNCONFIRMED_SEND_MESSAGE))
  await sendDraft(draft, { keptByCaller: true })
  expect(compose().draft).toMatchObject({ id: draft.id, maybeSent: true })
})

test.each(['held', 'in the archive'])('a mail that was archived meanwhile is marked answered: %s', async (place) => {
  const setFlags = vi.spyOn(getBridge().mail, 'setFlags').mockClear().mockResolvedValue()
  vi.spyOn(getBridge().mail, 'move').mockResolvedValue()
  const mail = makeMessage({ messageId: `<${crypto.randomUUID()}@example.org>` })
  await putMessages(db, [mail])
  open({ ...createReply('account', mail, { accounts: [], all: false }), text: 'Yes' })
  const { resolve, sent } = await sendSlowly()
  await moveMessages([toRow(mail)], 'archive', { undoable: place === 'held' })
  const archived = { ...mail, id: 'archived', folder: 'Archive', uid: 77 }
  if (place !== 'held') await putMessages(db, [archived])
  resolve(answer())
  await sent
  const { accountId, folder, uid, uidValidity } = place === 'held' ? mail : archived
  expect(setFlags).toHaveBeenCalledWith(accountId, folder, [uid], { answered: true }, uidValidity)
  await flushPendingMoves()
})
