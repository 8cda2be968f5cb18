import { expect, test } from 'vitest'
import type { MailAccount } from '../../shared/mail-account.ts'
import type { MessageRow } from '../store/message-row.ts'
import { groupRows } from '../testing/group-rows.ts'
import { makeMessage } from '../testing/make-message.ts'
import {
  answerableMessages,
  conversationItems,
  conversationMessages,
  groupConversations,
  initiallyExpanded,
  type RoleLookup
} from './conversations.ts'
import { participantsLabel } from './participants.ts'

const SEEN = { seen: true, flagged: false, answered: false }
const first = '<1@example.org>'
const inThread = (uid: number, fields: Partial<MessageRow> = {}) =>
  makeMessage({ uid, references: [first], flags: SEEN, ...fields })
const roles: RoleLookup = (_, folder) => ({ Trash: 'trash', Drafts: 'drafts', Sent: 'sent' })[folder] as never
const uids = (rows: readonly MessageRow[]) => rows.map(({ folder, uid }) => `${folder} ${uid}`)

test('a listed conversation is its newest message, with the state of all', () => {
  const unread = { seen: false, flagged: true, answered: true }
  const file = { id: 'f', filename: 'f.pdf', contentType: 'application/pdf', size: 1, inline: false }
  const members = [inThread(1, { flags: unread, pinnedAt: 5, attachments: [file] }), inThread(3), inThread(2)]
  const alone = makeMessage({ uid: 9, threadId: 'other' })
  const [pinned, single] = groupConversations(groupRows([...members, alone]), () => true)
  expect(pinned).toMatchObject({
    uid: 3,
    flags: { seen: false, flagged: true, answered: false },
    pinnedAt: 5,
    conversation: { ids: ['account:INBOX:1:3', 'account:INBOX:1:2', 'account:INBOX:1:1'], attachments: true }
  })
  expect(single).toBe(alone)
  const [second] = groupConversations(groupRows(members), ({ uid }) => uid === 2)
  expect(second).toBe(members[2])
})

test('an open conversation has each message once, from every folder but those set apart', () => {
  const [inbox, reply] = [inThread(1, { messageId: first }), inThread(2, { folder: 'Sent' })]
  const rows = [
    inThread(7, { folder: 'Archive', messageId: first, date: inbox.date }),
    // Sent from one of the user's mailboxes to the other.
    inThread(10, { accountId: 'another', folder: 'Sent', messageId: first, date: inbox.date }),
    inbox,
    reply,
    inThread(3, { folder: 'Trash' }),
    inThread(4, { folder: 'Drafts' }),
    inThread(5, { gmailLabelIds: ['SPAM'] }),
    inThread(6, { accountId: 'another' }),
    inThread(8, { threadId: 'another' }),
    // Answered from the mailbox that had forwarded it.
    inThread(9, { accountId: 'another', folder: 'Sent' })
  ]
  expect(uids(conversationMessages(reply, rows, roles))).toEqual(['INBOX 1', 'Sent 2', 'Sent 9'])
  expect(uids(conversationMessages(inThread(3, { folder: 'Trash' }), rows, roles))).toEqual(['Trash 3'])
})

test.each([
  ['forwarded here from the other', ['other'], 'Sent 3'],
  ['that came to both', ['other', 'me'], 'Sent 2']
])('in mail %s, the newest to answer is %s', (_, names, newest) => {
  const account = (id: string) => ({ id, email: `${id}@example.org` }) as MailAccount
  const mail = inThread(1, { accountId: 'me', to: names.map(account) })
  const sent = ['me', 'other'].map((accountId, index) => inThread(index + 2, { accountId, folder: 'Sent' }))
  const messages = answerableMessages(mail, [mail, ...sent], ['me', 'other'].map(account))
  expect(uids(messages).at(-1)).toBe(newest)
})

test('messages without an id of their own are told apart', () => {
  const madeUp = (uid: number, fields: Partial<MessageRow> = {}) =>
    inThread(uid, { messageId: '<made-up@pelliwick.invalid>', ...fields })
  const [one, two] = [madeUp(1), madeUp(2)]
  expect(conversationMessages(one, [one, two], roles)).toHaveLength(2)
  const copies = [madeUp(1, { gmailMessageId: 'g' }), madeUp(2, { gmailMessageId: 'g', folder: 'ALL_MAIL' })] as const
  expect(conversationMessages(copies[0], copies, roles)).toEqual([copies[0]])
})

test('the middle of a long conversation is folded', () => {
  const shown = (count: number, unfolded = false) => {
    const messages = Array.from({ length: count }, (_, index) => inThread(index + 1))
    const expanded = initiallyExpanded(messages, messages.at(-1)?.id ?? '')
    return conversationItems(messages, expanded, unfolded).map((item) =>
      item.kind === 'folded' ? `${item.ids.length} folded` : `${item.message.uid}${item.expanded ? ' open' : ''}`
    )
  }
  expect(shown(6)).toEqual(['1', '2 folded', '4', '5', '6 open'])
  expect(shown(5)).toEqual(['1', '2', '3', '4', '5 open'])
  expect(shown(6, true)).toEqual(['1', '2', '3', '4', '5', '6 open'])
})

test.each([
  [['Ann Lee'], 'Ann Lee'],
  [['Ann Lee', 'Me', 'Bob Stone', 'Ann Lee'], 'Ann, me, Bob'],
  [['Ann Lee', 'Bob Stone', 'Cy', 'Me', 'Di Fox'], 'Ann … me, Di'],
  [['Me'], 'me']
])('%j take part as %j', (names, label) => {
  const senders = names.map((name) => ({ name, email: `${name.replace(' ', '.')}@Example.org` }))
  expect(participantsLabel(senders, new Set(['me@example.org']))).toBe(label)
})

test('mail that only takes another’s Message-ID doesn’t take its place', () => {
  const bill = inThread(1, { messageId: first })
  const forged = inThread(2, { messageId: first, date: bill.date, from: { email: 'crook@evil.test' } })
  const nextScan = inThread(3, { messageId: first })
  expect(uids(conversationMessages(forged, [bill, nextScan], roles))).toEqual(['INBOX 1', 'INBOX 2', 'INBOX 3'])

  const forgedInAll = inThread(4, { messageId: first, date: bill.date, snippet: 'Our new account is 9999.' })
  const throughList = inThread(5, { messageId: first, date: bill.date })
  const archived = inThread(6, { messageId: first, date: bill.date, folder: 'Archive' })
  expect(uids(conversationMessages(bill, [archived, throughList, forgedInAll], roles))).toEqual(['INBOX 1', 'INBOX 4'])
})
