/*
 * Checks answerTo against a real message table: each case stores a letter or two and asks whether
 * the question counts as answered. The letters are variations on `toAnn` and `answered`, so a case
 * spells out just what sets it apart. The tests share one database and one folder store, which are
 * reset before each.
 */
import { beforeEach, expect, test } from 'vitest'
import { orderFolders } from '../../mailbox/folder-order.ts'
import { useFolders } from '../../mailbox/folders.ts'
import { db } from '../../store/database.ts'
import type { StoredMessage } from '../../store/message-row.ts'
import { putMessages } from '../../store/messages.ts'
import { clearDatabase } from '../../testing/clear-database.ts'
import { makeMessage } from '../../testing/make-message.ts'
import { makeReply } from '../../testing/make-reply.ts'
import { answerTo } from './answers.ts'

const folders = orderFolders([
  { path: 'Sent', name: 'Sent', delimiter: '/', specialUse: 'sent' },
  { path: 'Work', name: 'Work', delimiter: '/' }
])
/** Ann asks twice in a conversation that Bob began. */
const [BOB, ANN, AGAIN] = ['<bob@x>', '<ann@x>', '<again@x>']
const question = makeReply(5, { messageId: ANN, references: [BOB, ANN], date: 5 })
/**
 * Dated 1, before the question's 5, and still expected to count: answerTo doesn't compare the
 * letter's date with the question's.
 */
const toAnn: Partial<StoredMessage> = { folder: 'Sent', to: [{ email: 'Ann@example.org' }], date: 1 }
const answered = { ...toAnn, inReplyTo: ANN, references: [BOB, ANN] }

// The account "new" is left without a folder list on purpose, as the "unknown" case depends on
// that.
beforeEach(async () => {
  await clearDatabase()
  useFolders.setState({ lists: { account: { status: 'ready', folders }, phone: { status: 'ready', folders } } })
})

// The letter to Cy names the question but doesn't reach whoever asked, so it is no answer. The one
// in Work would be, but it lies outside Sent in an account whose folders are known, hence "none"
// and not "unknown". The last two rows differ in their date, 5 or 6: a mark counts if the copy's
// identity matches the question's, and the Message-ID alone doesn't settle that.
test.each<[answer: string, why: string, letter: Partial<StoredMessage>]>([
  ['sent', 'from another mailbox', { ...answered, accountId: 'phone' }],
  ['sent', 'in a thread that begins with the mail', { ...answered, references: [ANN] }],
  ['sent', 'to what came later', { ...toAnn, inReplyTo: AGAIN, references: [BOB, ANN, AGAIN] }],
  ['none', 'to somebody else', { ...answered, inReplyTo: BOB, references: [BOB], to: [{ email: 'bob@example.org' }] }],
  ['none', 'which only passes the mail on', { ...answered, to: [{ email: 'cy@example.org' }] }],
  ['none', 'by someone who poses as the user', { ...answered, folder: 'Work', from: { email: 'me@example.org' } }],
  ['unknown', 'in an account whose folders nobody knows yet', { ...answered, accountId: 'new' }],
  ['sent', 'known by the mark of a copy', { accountId: 'phone', messageId: ANN, date: 5, flags: flags(true) }],
  ['none', 'of another mail with the same Message-ID', { messageId: ANN, date: 6, flags: flags(true) }]
])('"%s": an answer %s', async (answer, _, letter) => {
  await putMessages(db, [makeMessage({ uid: 1, ...letter })])
  expect(await answerTo(question)).toBe(answer)
})

test.each([
  ['none', 'bob@example.org'],
  ['sent', 'ann@example.org']
])('"%s": a marked mail whose reply went to %s alone', async (answer, email) => {
  // The mark alone would give "sent". A reply in Sent that names the mail but went to Bob explains
  // the mark away, while one to Ann is an answer in its own right.
  const marked = makeMessage({ messageId: ANN, date: 5, flags: flags(true) })
  await putMessages(db, [marked, makeMessage({ uid: 2, ...answered, to: [{ email }] })])
  expect(await answerTo(question)).toBe(answer)
})

test('what was typed for a mail outlives the answer to a later one, but not the answer to itself', async () => {
  // The letter to AGAIN gave "sent" in the table above; with typed words, a mere mention in its
  // references no longer suffices. The second letter names the question in inReplyTo, which
  // isAnswer looks at before it asks about typed words.
  const typed = { ...question, updatedAt: 2 }
  await putMessages(db, [makeMessage({ ...toAnn, inReplyTo: AGAIN, references: [BOB, ANN, AGAIN] })])
  expect(await answerTo(typed)).toBe('none')
  await putMessages(db, [makeMessage({ uid: 2, ...answered })])
  expect(await answerTo(typed)).toBe('sent')
})

function flags(answered: boolean): StoredMessage['flags'] {
  return { seen: true, flagged: false, answered }
}
