import { createRoot, type Root } from 'react-dom/client'
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import '../../kit/theme.css'
import type { ReplyDraftResult } from '../../../bridge/ai.ts'
import type { SendResult } from '../../../bridge/mail.ts'
import type { MailAccount } from '../../../shared/mail-account.ts'
import { UNCONFIRMED_SEND_MESSAGE } from '../../../shared/send-rules.ts'
import { keepKeyboardPlace } from '../../app/keep-keyboard-place.ts'
import { isSending, useCompose } from '../../composer/compose-store.ts'
import { flushDraftPersistence, startDraftPersistence } from '../../composer/draft-persistence.ts'
import { keepTypedReply } from '../../composer/keep-typed-reply.ts'
import { discardComposer } from '../../composer/open-composer.ts'
import { fromSaved } from '../../composer/saved-drafts.ts'
import { sendComposer } from '../../composer/sending/send-composer.ts'
import { createDemoBridge } from '../../demo/demo-bridge.ts'
import { editReplyDraft, removeReplyDraft } from '../../insights/replies/reply-queue.ts'
import { useReplyDrafts } from '../../insights/replies/reply-status.ts'
import { syncReplyDrafts } from '../../insights/replies/sync/sync-reply-drafts.ts'
import { keepTypedWordsWith } from '../../insights/replies/typed-words.ts'
import { ConfirmDialog } from '../../kit/confirm.tsx'
import { useApp } from '../../state/app.ts'
import { getBridge, provideDemoBridge } from '../../state/bridge.ts'
import { useUi } from '../../state/ui.ts'
import { db } from '../../store/database.ts'
import { putMessages } from '../../store/messages.ts'
import { clearDatabase } from '../../testing/clear-database.ts'
import { makeMessage } from '../../testing/make-message.ts'
import { queueReply } from '../../testing/make-reply.ts'
import { until } from '../../testing/until.ts'
import { composeReplyNow } from '../compose-reply-now.ts'
import { dropAnsweredDrafts } from '../drop-answered.ts'
import { editReplyDraftInComposer, sendReplyDraft } from '../reply-actions.ts'
import { ReplyDraftsPane } from './reply-drafts-pane.tsx'

provideDemoBridge(createDemoBridge)
const send = vi.spyOn(getBridge().mail, 'send')
const draftReply = vi.spyOn(getBridge().ai, 'draftReply')
const pull = vi.spyOn(getBridge().sync, 'pull').mockResolvedValue({ ok: false, reason: 'off' })
vi.spyOn(console, 'error').mockImplementation(() => {})

const SENT: SendResult = { messageId: '<sent@example.org>', accepted: [], rejected: [] }
const button = (name: string) => page.getByRole('button', { name, exact: true })
const answer = (name: string) => page.getByRole('alertdialog').getByRole('button', { name }).click()
const box = () => page.getByRole('textbox', { name: 'Reply to Ann Lee' })
const toasts = () => useUi.getState().toasts.map(({ message }) => message)

let id: string
let root: Root
let stopPersistence: () => void
beforeEach(async () => {
  await clearDatabase()
  useApp.setState({
    accounts: [{ id: 'account', email: 'me@example.org', displayName: 'Mara' } as MailAccount],
    ai: { signedIn: true, email: 'me@example.org', plan: 'free', quota: null }
  })
  useUi.setState({ toasts: [] })
  useReplyDrafts.setState({ sent: new Set() })
  send.mockReset().mockResolvedValue(SENT)
  draftReply.mockReset().mockResolvedValue({ need: 'none', reason: '', draft: 'Anew.' })
  await putMessages(db, [makeMessage({ uid: 1 }), makeMessage({ uid: 2 })])
  id = (await queueReply(1)).id
  stopPersistence = await startDraftPersistence()
  root = createRoot(document.body.appendChild(document.createElement('div')))
  root.render(
    <>
      <ReplyDraftsPane />
      <ConfirmDialog />
    </>
  )
})
afterEach(async () => {
  root.unmount()
  useCompose.getState().close()
  await flushDraftPersistence()
  stopPersistence()
  await until(() => Object.keys(useReplyDrafts.getState().busy).length === 0)
})

/** Until the answer is called, the database refuses this kind of write to the drafts. */
function refuse(write: 'put' | 'delete') {
  const spy = vi.spyOn(db.replyDrafts, write).mockRejectedValue(new Error('The disk is full.'))
  onTestFinished(() => spy.mockRestore())
  return () => spy.mockRestore()
}

test('of many sends at once, one leaves', async () => {
  expect(await Promise.all([1, 2, 3].map(() => sendReplyDraft(id)))).toEqual([true, false, false])
  expect(send).toHaveBeenCalledOnce()
})

test('a double click discards one reply, although the next moves under the pointer', async () => {
  await queueReply(2)
  await until(() => button('Discard').elements().length === 2)
  await button('Discard').first().dblClick({ delay: 150 })
  await box().fill('Still here.')
  await until(async () => (await db.replyDrafts.get(id))?.text === 'Still here.')
})

test.each(['Send', 'Discard'])('a second Enter after %s leaves the other cards alone', async (name) => {
  onTestFinished(keepKeyboardPlace())
  await queueReply(2)
  await until(() => button('Discard').elements().length === 2)
  for (const control of [button('Discard').first(), button(name).last()]) (control.element() as HTMLElement).focus()
  await userEvent.keyboard('{Enter}')
  await expect.element(page.getByRole('heading', { name: 'Waiting for you' })).toHaveFocus()
})

test('a card shows the address of whoever isn’t the sender', async () => {
  const crook = `${'a'.repeat(60)}@${'long.'.repeat(30)}evil.test`
  await queueReply(2, {
    to: [
      { name: 'Ann Lee', email: 'ann@example.org' },
      { name: 'Ann Lee', email: crook }
    ]
  })
  const line = page.getByText(`To Ann Lee, ${crook}`)
  await expect.element(line).toBeVisible()
  expect(line.element().scrollWidth).toBe(line.element().clientWidth)
})

test('a card tells of a later mail in its conversation, and leads there', async () => {
  const news = page.getByText('A later email in this conversation may change your reply.')
  await expect.element(box()).toBeVisible()
  expect(news.elements()).toEqual([])
  await putMessages(db, [makeMessage({ uid: 4, references: ['<1@example.org>'] })])
  await news.click()
  expect(useUi.getState().selectedMailId).toBe(makeMessage({ uid: 4 }).id)
})

test('a sync that hangs doesn’t hold a reply back', async () => {
  const hanging = Promise.withResolvers<never>()
  pull.mockClear().mockReturnValueOnce(hanging.promise)
  expect(await sendReplyDraft(id)).toBe(true)
  expect(pull).toHaveBeenCalled()
  hanging.reject(new Error('Too late.'))
})

test('the composer doesn’t send unasked what the card has sent meanwhile', async () => {
  const outcome = Promise.withResolvers<SendResult>()
  send.mockReturnValueOnce(outcome.promise)
  await editReplyDraftInComposer(id)
  const fromCard = sendReplyDraft(id)
  await until(() => send.mock.calls.length > 0)
  await sendComposer()
  expect(toasts()).toEqual(['This reply is being sent already.'])
  outcome.resolve(SENT)
  await fromCard
  // As after a restart, or when another device has sent it.
  useReplyDrafts.setState({ sent: new Set() })
  const fromComposer = sendComposer()
  await answer('Cancel')
  await fromComposer
  expect(send).toHaveBeenCalledOnce()
})

test('changes that wait in the folded composer are neither left out unasked nor thrown away', async () => {
  await editReplyDraftInComposer(id)
  useCompose.getState().setBody('<p>Mine.</p>', 'Mine.')
  useCompose.getState().setLayout('minimized')
  const fromCard = sendReplyDraft(id)
  await answer('Cancel')
  expect(await fromCard).toBe(false)
  await editReplyDraftInComposer(id)
  expect(useCompose.getState()).toMatchObject({ layout: 'docked', draft: { text: 'Mine.' } })
})

test('the composer looks before it sends; should the page end meanwhile, nobody doubts that nothing has left', async () => {
  const news = Promise.withResolvers<never>()
  await editReplyDraftInComposer(id)
  pull.mockReturnValueOnce(news.promise)
  const sending = sendComposer()
  await expect.element(button('Sending…')).toBeDisabled()
  await flushDraftPersistence()
  expect((await db.drafts.toArray()).map((letter) => fromSaved(letter).maybeSent)).toEqual([undefined])
  await removeReplyDraft(id)
  news.reject(new Error('Signed out.'))
  await answer('Cancel')
  await sending
  expect([isSending(useCompose.getState()), send.mock.calls]).toEqual([false, []])
})

test('one reply does for a mail that waits in two mailboxes', async () => {
  await queueReply(1, { account: 'mara@example.org' })
  await sendReplyDraft(id)
  expect(await db.replyDrafts.count()).toBe(0)
})

/** The mail is answered with another program. */
const answerElsewhere = () =>
  putMessages(db, [makeMessage({ date: 1, flags: { seen: true, flagged: false, answered: true } })])

test.each([
  ['by a look at the mail', () => answerElsewhere().then(() => dropAnsweredDrafts())],
  ['by Send', () => answerElsewhere().then(() => sendReplyDraft(id))],
  [
    'from another device, which hadn’t seen them',
    () => {
      const items = [{ key: id, version: 9, deleted: true, data: null }]
      pull.mockResolvedValueOnce({ ok: true, account: 'me', items, cursor: 9, more: false, reset: false })
      return syncReplyDrafts()
    }
  ]
])('typed words outlive their card, and don’t leave unasked, when the answer is known %s', async (_, learn) => {
  keepTypedWordsWith(keepTypedReply)
  await editReplyDraft(id, 'Mine.')
  await learn()
  expect(await db.replyDrafts.count()).toBe(0)
  // They have never been on their way.
  expect((await db.drafts.toArray()).map(({ text, maybeSent }) => [text, maybeSent])).toEqual([['Mine.', undefined]])
  expect(useCompose.getState()).toMatchObject({ draft: { text: 'Mine.' }, layout: 'minimized' })
  const sending = sendComposer()
  await answer('Cancel')
  await sending
  expect(send).not.toHaveBeenCalled()
})

test('words that were typed on another device are kept there alone', async () => {
  await db.replyDrafts.update(id, { text: 'Theirs.', updatedAt: 2, version: 1, edits: 0, pulled: true })
  await answerElsewhere()
  expect([await dropAnsweredDrafts(), await db.replyDrafts.count(), await db.drafts.count()]).toEqual([1, 0, 0])
})

test('a card stays as long as someone types in it, wherever in its box they clicked', async () => {
  await page.getByText('To Ann Lee').click()
  await expect.element(box()).toHaveFocus()
  await answerElsewhere()
  expect(await dropAnsweredDrafts()).toBe(0)
  ;(box().element() as HTMLElement).blur()
  expect(await dropAnsweredDrafts()).toBe(1)
})

test('Send waits until what is typed has been stored', async () => {
  const mend = refuse('put')
  await box().fill('No, sorry.')
  await button('Send').click()
  await until(() => toasts().includes('The disk is full.'))
  expect(send).not.toHaveBeenCalled()
  mend()
  await button('Send').click()
  await until(() => send.mock.calls.length > 0)
  expect(send.mock.calls[0]?.[0].text).toMatch(/^No, sorry\./)
})

test.each([
  ['sent', () => removeReplyDraft(id)],
  ['changed', () => editReplyDraft(id, 'Never.')]
])('a reply that is %s elsewhere during the question about its blanks stays unsent', async (_, meanwhile) => {
  await editReplyDraft(id, 'At [time].')
  const sending = sendReplyDraft(id)
  await until(() => page.getByRole('alertdialog').query())
  await meanwhile()
  await answer('Send')
  expect([await sending, send.mock.calls]).toEqual([false, []])
})

test('the card can’t send while the composer does, nor until a doubtful try is settled', async () => {
  const outcome = Promise.withResolvers<SendResult>()
  send.mockReturnValueOnce(outcome.promise)
  await editReplyDraftInComposer(id)
  const sending = sendComposer()
  await until(() => send.mock.calls.length > 0)
  expect(await sendReplyDraft(id)).toBe(false)
  await expect.element(button('Sending…')).toBeDisabled()
  outcome.reject(new Error(UNCONFIRMED_SEND_MESSAGE))
  await sending
  expect(await sendReplyDraft(id)).toBe(false)
  await expect.element(button('Send')).toBeDisabled()
  discardComposer()
  await expect.element(button('Send')).toBeEnabled()
  expect(send).toHaveBeenCalledOnce()
})

test('a reply that has left but couldn’t be removed is not offered again', async () => {
  const mend = refuse('delete')
  expect([await sendReplyDraft(id), await sendReplyDraft(id)]).toEqual([true, false])
  await expect.element(page.getByText('No replies waiting')).toBeVisible()
  mend()
  expect(await dropAnsweredDrafts()).toBe(1)
})

test('writing again asks about edits, and leaves none to ask about', async () => {
  await box().fill('Mine.')
  await button('Write again').click()
  await answer('Write again')
  await expect.element(box()).toHaveValue('Anew.')
  await button('Discard').click()
  await until(() => toasts().includes('Reply discarded'))
})

test('"Draft a reply" asks the AI once, and not at all for a reply that waits', async () => {
  await composeReplyNow(makeMessage({ uid: 1 }))
  expect(useCompose.getState().draft).toMatchObject({ text: 'Yes.', replyDraftId: id })
  discardComposer()
  // Another of the user's mailboxes got the mail, too.
  const other = { id: 'other', email: 'mara@example.com', displayName: 'Mara' } as MailAccount
  useApp.setState(({ accounts }) => ({ accounts: [...accounts, other] }))
  const copy = makeMessage({ uid: 1, accountId: other.id, to: [other] })
  await putMessages(db, [copy])
  await composeReplyNow(copy)
  expect(useCompose.getState().draft?.replyDraftId).toBe(id)
  discardComposer()
  await Promise.all([1, 2].map(() => composeReplyNow(makeMessage({ uid: 2 }))))
  expect(useCompose.getState().draft).toMatchObject({ text: 'Anew.', aiReply: true })
  expect(draftReply).toHaveBeenCalledOnce()
})

test('a composer that was closed meanwhile hears nothing of the AI', async () => {
  const outcome = Promise.withResolvers<ReplyDraftResult>()
  draftReply.mockReturnValue(outcome.promise)
  const writing = composeReplyNow(makeMessage({ uid: 2 }))
  await until(() => draftReply.mock.calls.length > 0)
  discardComposer()
  outcome.resolve({ failed: 'Cut short.' })
  await writing
  expect(toasts()).toEqual([])
})
