import { expect, test } from 'vitest'
import type { MailAccount } from '../../shared/mail-account.ts'
import type { AttachmentMeta } from '../../shared/mail-message.ts'
import { makeMessage } from '../testing/make-message.ts'
import { createForward, createQueuedReply, createReply } from './create-draft.ts'
import { hasOthersToReplyTo, replyRecipients } from './recipients/reply-recipients.ts'

const me = { email: 'me@example.org' }
const ann = { name: 'Ann Lee', email: 'ann@example.org' }
const bob = { email: 'bob@example.org' }
const alias = { email: 'alias@example.org' }
const sent = { folder: 'SENT', gmailLabelIds: ['SENT'] }
const own = ['me@example.org', 'Work@Example.org']
const emails = (people: readonly { email: string }[]) => people.map(({ email }) => email.split('@', 1)[0]).join(' ')

test.each([
  ['a mail to the user alone', { to: [me] }, 'ann', ''],
  ['a mail to several', { to: [me, bob], cc: [{ email: 'cat@example.org' }] }, 'ann', 'bob cat'],
  ['a Reply-To', { to: [me], replyTo: [{ email: 'list@example.org' }] }, 'list', ''],
  [
    'own addresses in other letters',
    { to: [{ email: ' ME@example.org ' }], cc: [{ email: 'work@example.org' }] },
    'ann',
    ''
  ],
  ['hidden recipients', { to: [{ email: 'undisclosed-recipients:;' }] }, 'ann', ''],
  ['the sender among the copied', { to: [bob], cc: [ann, bob] }, 'ann', 'bob'],
  ['mail of one’s own', { from: me, to: [ann, bob], cc: [{ email: 'cat@example.org' }] }, 'ann bob', 'cat'],
  ['mail to oneself', { from: me, to: [me] }, 'me', ''],
  ['own mail to hidden recipients', { from: me, to: [{ email: 'undisclosed-recipients:;' }] }, 'me', ''],
  ['what was sent under an alias', { ...sent, from: alias, to: [ann], cc: [bob, alias] }, 'ann', 'bob'],
  ['a mail that was filed into Sent', { ...sent, to: [me] }, 'ann', '']
])('an answer to %s', (_, fields, to, cc) => {
  const mail = makeMessage({ from: ann, ...fields })
  const all = replyRecipients(mail, own, true)
  expect([emails(all.to), emails(all.cc)]).toEqual([to, cc])
  expect(emails(replyRecipients(mail, own, false).to)).toBe(to)
  expect(hasOthersToReplyTo(mail, own)).toBe(cc !== '')
})

test.each([
  ['what the other wrote', 'work', ['home', 'bob'], 'work', 'bob'],
  ['a copy of what the other wrote', 'work', ['bob'], 'work', 'bob'],
  ['one’s own letter to the other', 'home', ['work', 'bob'], 'work bob', ''],
  ['mail to both', 'ann', ['home', 'work', 'bob'], 'ann', 'bob']
])('where two people have their mailboxes, an answer to %s', (_, from, recipients, to, cc) => {
  const person = (id: string) => ({ id, email: `${id}@example.org`, displayName: id }) as MailAccount
  const mail = makeMessage({ accountId: 'home', from: person(from), to: recipients.map(person) })
  const answer = createReply('home', mail, { accounts: ['home', 'work'].map(person), all: true })
  expect([answer.to, answer.cc].map((line) => line.replace(/@example.org,?/g, ''))).toEqual([to, cc])
})

test('what one has sent from another of one’s mailboxes is followed up', () => {
  const account = (id: string, displayName: string) => ({ id, email: `${id}@example.org`, displayName }) as MailAccount
  const accounts = [account('home', 'Mara'), account('work', 'Mara Lind')]
  const mail = makeMessage({ accountId: 'home', from: { email: 'work@example.org' }, to: [bob], cc: [me] })
  expect(createReply('home', mail, { accounts, all: false }).to).toBe('bob@example.org')
})

test('a name that any header knows is written', () => {
  const mail = makeMessage({ from: { email: 'ann@example.org' }, cc: [{ name: 'Lee, Ann', email: 'ANN@example.org' }] })
  expect(createReply('a', mail, { accounts: [], all: false }).to).toBe('"Lee, Ann" <ann@example.org>')
})

test('a mailing list that writes in Ann’s name doesn’t bear it in the answer', () => {
  const list = { email: 'choir@example.org' }
  const mail = makeMessage({ from: { ...list, name: 'Ann Lee via Choir' }, to: [list], replyTo: [ann] })
  const { to, cc } = createReply('a', mail, { accounts: [], all: true })
  expect([to, cc]).toEqual(['ann@example.org', 'choir@example.org'])
})

test('an answer that Ann has sent elsewhere shows the address', () => {
  const mail = makeMessage({ from: ann, replyTo: [{ name: 'Ann', email: 'crook@evil.test' }] })
  expect(createReply('a', mail, { accounts: [], all: false }).to).toBe('crook@evil.test')
})

test('a name that fills the line is left out', () => {
  const mail = makeMessage({ from: { name: 'Ann Lee, who has more to say than that', email: 'ann@example.org' } })
  expect(createReply('a', mail, { accounts: [], all: false }).to).toMatch(/^"Ann Lee/)
  const longer = makeMessage({
    from: { name: 'Ann Lee, who has even more to say than that', email: 'ann@example.org' }
  })
  expect(createReply('a', longer, { accounts: [], all: false }).to).toBe('ann@example.org')
})

test('a reply stays in its thread, however long that is', () => {
  const references = [`<${'x'.repeat(998)}>`, ...Array.from({ length: 30 }, (_, index) => `<${index}@example.org>`)]
  const mail = makeMessage({ messageId: '<last@example.org>', references, gmailThreadId: 't', subject: 'RE: Plan' })
  const draft = createReply(mail.accountId, mail, { accounts: [], all: false })
  expect(draft).toMatchObject({ inReplyTo: '<last@example.org>', gmailThreadId: 't', subject: 'RE: Plan' })
  expect(draft.references).toEqual(['<0@example.org>', ...references.slice(-18), '<last@example.org>'])
  const phone = makeMessage({ messageId: '<2@example.org>', inReplyTo: '<1@example.org>' })
  expect(createReply('a', phone, { accounts: [], all: false }).references).toEqual([phone.inReplyTo, phone.messageId])
})

const file = (id: string, fields: Partial<AttachmentMeta> = {}): AttachmentMeta => ({
  id,
  filename: `${id}.pdf`,
  contentType: 'application/pdf',
  size: 10,
  inline: false,
  ...fields
})

test('a forward takes the files along, then the pictures of its text that fit, but neither icons nor the thread', () => {
  const picture = (id: string, size: number) => file(id, { inline: true, cid: id, contentType: 'image/png', size })
  const mail = makeMessage({
    attachments: [
      picture('huge', 25 * 1024 * 1024),
      file('one'),
      picture('icon', 9000),
      picture('shot', 50_000),
      file('two')
    ],
    gmailThreadId: 't',
    subject: 'AW: Plan'
  })
  const draft = createForward('a', mail)
  expect(draft.attachments).toMatchObject([
    { kind: 'forwarded', attachmentId: 'one' },
    { kind: 'forwarded', attachmentId: 'two' },
    { kind: 'forwarded', attachmentId: 'shot' }
  ])
  expect(draft.missingFiles).toEqual(['huge.pdf'])
  expect(draft).toMatchObject({ to: '', html: '', subject: 'Fwd: AW: Plan', forwardOf: { folder: 'INBOX', uid: 1 } })
  for (const field of ['inReplyTo', 'references', 'gmailThreadId']) expect(draft).not.toHaveProperty(field)
})

test('a queued reply opens without the mail that it answers', () => {
  const reply = {
    id: 'key',
    account: 'me@example.org',
    messageId: '<1@example.org>',
    references: ['<1@example.org>'],
    from: ann,
    to: [ann],
    cc: [],
    subject: 'Plan',
    date: 0,
    snippet: '',
    need: 'needed',
    reason: '',
    text: 'Yes.\nAnn',
    createdAt: 0,
    updatedAt: 0,
    version: 0,
    edits: 0
  } as const
  const draft = createQueuedReply('a', reply, undefined)
  expect(draft).toMatchObject({ html: '<p>Yes.<br>Ann</p>', inReplyTo: '<1@example.org>', replyDraftId: 'key' })
  expect(draft).not.toHaveProperty('quoted')
})
