/*
 * Renders a component that does nothing but record what `useReplyQueue` returns, so that the hook
 * runs inside React on the local database. The data is stored before the first render; after that
 * only the list of accounts changes, which must be enough to make the queue grow.
 */
import { createRoot } from 'react-dom/client'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { DEMO_ACCOUNTS } from '../../demo/people.ts'
import { useApp } from '../../state/app.ts'
import { db } from '../../store/database.ts'
import { putMessages } from '../../store/messages.ts'
import type { ReplyDraft } from '../../store/reply-draft.ts'
import { clearDatabase } from '../../testing/clear-database.ts'
import { makeMessage } from '../../testing/make-message.ts'
import { until } from '../../testing/until.ts'
import { type ReplyQueueEntry, useReplyQueue } from './use-reply-queue.ts'

const [account, other] = DEMO_ACCOUNTS
if (!account || !other) throw new Error('The demo has several accounts.')
const root = createRoot(document.createElement('div'))
beforeEach(clearDatabase)
afterEach(() => root.unmount())

const mail = (uid: number, folder: string) =>
  makeMessage({ accountId: account.id, folder, uid, messageId: '<asked@example.org>' })
const draft = (id: string, date: number, email: string): ReplyDraft => ({
  id,
  date,
  account: email,
  messageId: '<asked@example.org>',
  references: [],
  from: { email: 'ann@example.org' },
  to: [],
  cc: [],
  subject: 'Lunch?',
  snippet: '',
  need: 'needed',
  reason: '',
  text: 'Yes.',
  createdAt: 1,
  updatedAt: 1,
  version: 0,
  edits: 0
})

/**
 * Gains an entry with each render, so the first one shows the state before the database was read
 * and the last one the present queue.
 */
const seen: (readonly ReplyQueueEntry[] | undefined)[] = []
function Queue() {
  seen.push(useReplyQueue())
  return null
}

test('waiting replies come with their account and the copy of their mail in the inbox', async () => {
  useApp.getState().setAccounts([account])
  // Both copies carry the same message id, and the one in the inbox has to win.
  await putMessages(db, [mail(1, 'Archive'), mail(2, 'INBOX')])
  // The address in capitals must still find its account.
  await db.replyDrafts.bulkPut([
    draft('early', 1, account.email),
    draft('late', 2, account.email.toUpperCase()),
    draft('of a removed account', 3, 'gone@example.org'),
    draft('of another', 0, other.email)
  ])
  root.render(<Queue />)
  const shown = () => seen.at(-1)?.map(({ draft, mailId }) => [draft.id, mailId])
  await until(() => shown() !== undefined)
  expect(seen[0]).toBeUndefined()
  const inInbox = mail(2, 'INBOX').id
  expect(shown()).toEqual([
    ['late', inInbox],
    ['early', inInbox]
  ])

  useApp.getState().setAccounts([account, other])
  await until(() => shown()?.length === 3)
  // Its date of 0 puts it last. The cached copies belong to the first account, so it gets no mail
  // despite the same message id.
  expect(shown()?.at(-1)).toEqual(['of another', undefined])
})
