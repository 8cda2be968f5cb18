import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { SendRequest, SendResult } from '../../bridge/mail.ts'
import type { MailAccount } from '../../shared/mail-account.ts'
import { createDemoBridge } from '../demo/demo-bridge.ts'
import { useApp } from '../state/app.ts'
import { getBridge, provideDemoBridge } from '../state/bridge.ts'
import { useUi } from '../state/ui.ts'
import { db } from '../store/database.ts'
import { putMessages } from '../store/messages.ts'
import { makeMessage } from '../testing/make-message.ts'
import type { ComposeAttachment, ComposeDraft } from './compose-draft.ts'
import { useCompose } from './compose-store.ts'
import { createDraft } from './create-draft.ts'
import { flushDraftPersistence, startDraftPersistence } from './draft-persistence.ts'
import { sendComposer } from './send-composer.ts'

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
  expect(compose()).toMatchObject({ sending: false })
})

test.each<[string, Partial<ComposeDraft>]>([
  ['Message sent to Ann', { text: '', attachments: [file] }],
  ['Forwarded to ann', { mode: 'forward', text: '', to: 'ann@example.org, bob@example.org' }]
])('without a text: "%s"', async (message, fields) => {
  open(fields)
  await sendComposer()
  expect(toasts()).toEqual([message])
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
  send.mockResolvedValue(answer({ rejected: ['bob@example.org', 'cat@example.org'] }))
  await sendComposer()
  expect(toasts()).toEqual(['Not delivered to bob@example.org, cat@example.org: the mail server refused them.'])
  expect(compose().draft).toBeNull()
})

test('a message that could not be sent stays open, ready for another try', async () => {
  const draft = open()
  send.mockRejectedValueOnce(new Error('The server is away.'))
  await sendComposer()
  expect(toasts()).toEqual(['The server is away.'])
  compose().setBody('', 'Hello again')
  expect(compose()).toMatchObject({ sending: false, draft: { id: draft.id, text: 'Hello again' } })
  await sendComposer()
  expect(send).toHaveBeenCalledTimes(2)
})

test('a draft opened meanwhile is left alone, and the one on its way is kept until it has arrived', async () => {
  const requests: PromiseWithResolvers<SendResult>[] = []
  send.mockImplementation((_: SendRequest) => {
    const request = Promise.withResolvers<SendResult>()
    requests.push(request)
    return request.promise
  })
  const ids = async () => {
    await flushDraftPersistence()
    return (await db.drafts.toArray()).map(({ id }) => id).sort()
  }
  const lost = open()
  const first = sendComposer()
  await expect.poll(() => requests).toHaveLength(1)
  const second = open({ text: 'Second' })
  requests[0]?.reject(new Error('The server is away.'))
  await first
  expect(await ids()).toEqual([lost.id, second.id].sort())

  const sending = sendComposer()
  await expect.poll(() => requests).toHaveLength(2)
  const third = open({ text: 'Third' })
  requests[1]?.resolve(answer())
  await sending
  expect(compose().draft).toMatchObject({ id: third.id })
  expect(await ids()).toEqual([lost.id, third.id].sort())
  await db.drafts.clear()
})
