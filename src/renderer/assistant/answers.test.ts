/*
 * These tests run the assistant's pure text functions on small made-up chats, without a store, a
 * bridge or a page. The helpers below build a chat turn by turn, each returning a new chat, so a
 * test can nest them in the order in which the turns happened. Most tests then read an answer
 * back: split into text and drafts, matched to the mail it answers, stripped for copies or parsed
 * into rich text. The last one turns a long chat into the turns of a request.
 */
import { expect, test } from 'vitest'
import type { MailAccount } from '../../shared/mail-account.ts'
import type { AssistantChat, ChatMail } from '../store/assistant-chat.ts'
import { addressesSeen, chatBefore, unverifiedRecipients } from './answer-context.ts'
import { parseDraft } from './answer-draft.ts'
import { answerParts, answerText, splitAnswer } from './answer-parts.ts'
import { addTurn, addUserTurn, chatPreview, emptyChat, withRefs } from './chat.ts'
import { toRequestTurns } from './request-turns.ts'
import { parseInline, parseRichText } from './rich-text-blocks.ts'

const mail = (mailId: string, subject: string, date = 0): ChatMail => {
  return { mailId, subject, date, from: { email: `${mailId}@x.test` }, to: [], text: '', links: [] }
}
const asked = (chat: AssistantChat, text: string, ...mails: ChatMail[]) =>
  addUserTurn(chat, { id: 'question', at: 1, text }, mails)
const answered = (chat: AssistantChat, text: string) => addTurn(chat, { id: 'answer', at: 2, role: 'assistant', text })
/**
 * A lookup as the assistant would have made it: `withRefs` enters the mails into the chat, and the
 * tool turn keeps the refs it gave them. The refs count on through the chat, so a mail attached
 * first is `m1` and two found next are `m2` and `m3`.
 */
function found(before: AssistantChat, result: string, ...mails: ChatMail[]): AssistantChat {
  const { chat, refs } = withRefs(before, mails)
  return addTurn(chat, { id: 'lookup', at: 2, role: 'tool', name: 'search_mail', label: '', result, refs })
}
const EMPTY = emptyChat('chat', 0)
const ME = [{ displayName: 'Robin Lee', email: 'me@x.test' } as MailAccount]
/**
 * Fields that a case doesn't name are expected empty, while `replyRef` is expected only where a
 * case gives it; `toEqual` treats an undefined property like a missing one.
 */
const draft = (fields: object) => ({ kind: 'draft', draft: { to: '', cc: '', bcc: '', subject: '', ...fields } })
const text = (text: string) => ({ kind: 'text', text })

// The tagged cases bend the format: odd spacing in the tag, a code fence around it, bold header
// names, a Chinese header with a wide colon. An unknown header such as `Reply-To` stays in the
// body. Without tags, a subject line makes a draft only if it starts its paragraph and a greeting
// like `Hi,` fills the line after it; `Hi, see [m1]` and `Hiya,` both leave plain text.
test.each([
  [
    'Here:\n```\n<DRAFT >\nTo: a@x.test\n**Subject:** Re: 1:1**\nIn-Reply-To: [m3]\n\n**Hi** [m1],\n</draft>\n```\nMore?',
    [text('Here:'), draft({ to: 'a@x.test', subject: 'Re: 1:1', replyRef: 'm3', body: 'Hi,' }), text('More?')]
  ],
  ['<draft>主题：周报\nReply-To: a\nb</dr', [draft({ subject: '周报', body: 'Reply-To: a\nb</dr' })]],
  ['Try:\n\nSubject: Lunch\n\nHi,\nSoon?', [text('Try:'), draft({ subject: 'Lunch', body: 'Hi,\nSoon?' })]],
  ['<draft>Ça va ? Et **lui** [m2] ? Oui [m1]: non.', [draft({ body: 'Ça va ? Et lui ? Oui: non.' })]],
  ['Subject: Lunch\n\nHi, see [m1]', [text('Subject: Lunch\n\nHi, see [m1]')]],
  ['Subject: Lunch\n\nHiya,', [text('Subject: Lunch\n\nHiya,')]],
  ['It has\nSubject: Lunch\n\nHi,', [text('It has\nSubject: Lunch\n\nHi,')]]
])('the parts of %j', (answer, parts) => {
  expect(splitAnswer(answer)).toEqual(parts)
})

// The second argument says that more may come. With it the cut-off `</dr` is held back, while the
// finished answer above keeps the same letters as part of its body.
test('while an answer streams, no tag in the making shows', () => {
  expect(splitAnswer('Here <Dra', true)).toEqual([text('Here')])
  expect(splitAnswer('<draft>Hi</dr', true)).toEqual([draft({ body: 'Hi' })])
})

// With the refs of the chat below, `m1` is attached, `m2` old and `m3` new. A subject with `Re:`
// picks the newest match known at the time, ignoring case, and without `Re:` it picks none. `m4`
// belongs to the mail found after the answer, so it must not resolve. A greeting to Robin, the
// user, makes untagged text no draft, but draft tags outweigh that.
test.each([
  ['<draft>In reply to: m2\n\nHi</draft>', 'old'],
  ['<draft>Subject: Re: budget\n\nHi</draft>', 'new'],
  ['<draft>Subject: Budget\n\nHi</draft>', undefined],
  ['<draft>Subject: Re: Budget\nIn reply to: m4\n\nHi</draft>', undefined],
  ['Hello team,\n\nYes [m1].', 'attached'],
  ['Hi Robin,\n\nYes.', undefined],
  ['<draft>\nIn reply to: m1\n\nHi Robin,\n\nYes.</draft>', 'attached'],
  ['Subject: Re: Budget\n\nHi Robin,\nyes.', undefined]
])('%j answers the mail %s, whatever the chat finds later', (answer, mailId) => {
  const question = asked(EMPTY, 'Answer', mail('attached', 'Lunch'))
  const before = found(question, '', mail('old', 'Budget', 1), mail('new', 'Budget', 2))
  // The later lookup adds a third Budget mail with the newest date. If the match looked at the
  // whole chat instead of what came before the answer, the `Re: budget` case would move from `new`
  // to `later`.
  const [part] = answerParts(found(answered(before, answer), '', mail('later', 'Budget', 3)), 'answer', ME)
  expect(part?.kind === 'draft' ? part.replyTo?.mailId : undefined).toBe(mailId)
})

// A greeting with the user's own name reads as the assistant talking to them. It still opens a
// draft if the sender has that first name too, as Robin Ek does, or if it greets the sender and
// only then names the user.
test.each([
  ['Hi Robin,\n\nBen wants 1,240.50 euros.', { name: 'Ben Berg', email: 'ben@x.test' }, 'text'],
  ['Hi Robin,\n\nI will pay.', { name: 'Robin Ek', email: 'ek@x.test' }, 'draft'],
  ['Hi Ben, Robin here,\n\nI will pay.', { name: 'Ben Berg', email: 'ben@x.test' }, 'draft']
])('%j about a mail from %o is shown as a %s', (answer, from, kind) => {
  const chat = answered(asked(EMPTY, 'Well?', { ...mail('bill', 'Bill'), from }), answer)
  expect(answerParts(chat, 'answer', ME).map((part) => part.kind)).toEqual([kind])
})

test('a recipient counts as known only where someone other than the model has named them', () => {
  // One address for each source: the user's question names Bo, the attached mail comes from Ann,
  // and `made.up` stands in an assistant turn alone. Letter case differs on purpose between these
  // and the draft.
  const question = asked(answered(EMPTY, 'ask made.up@x.test'), 'Write to Bo@x.test.', mail('ann', 'Lunch'))
  // The address comes after 300,000 other characters and has a non-ASCII domain, so the search
  // must get through a long result and not stop at ASCII.
  const chat = found(question, `${'a'.repeat(300_000)} Cc: <cat@bücher.test>`)
  const written = parseDraft('To: Ann <ANN@x.test>, bo@x.test, me@x.test\nCc: cat@bücher.test\nBcc: made.up@x.test')
  expect(unverifiedRecipients(written, addressesSeen(chatBefore(chat, ''), ['me@x.test']))).toEqual(['made.up@x.test'])
})

// Removing a citation also takes the space before it and the one before the full stop, so `it [m1,
// m2] .` becomes `it.`. The preview puts the same text on one line.
test('copies and previews have neither tags nor citations', () => {
  const answer = '## **See** it [m1, m2] .\n<draft>To: a@x.test\n\nHi</draft>'
  expect(answerText(answer)).toBe('See it.\n\nTo: a@x.test\n\nHi')
  expect(chatPreview(answered(EMPTY, answer))).toBe('See it. To: a@x.test Hi')
})

test('an answer knows bold, lists, headings and citations, and neither links nor pictures', () => {
  const bold = (text: string) => ({ kind: 'bold', text })
  const citation = (ref: string) => ({ kind: 'citation', ref })
  // `[m1, m2]` gives two citations, but `[M3]` stays text because of its capital. `3. C` and `4)
  // D` form one list in spite of the blank line between them, and the heading becomes a bold line
  // of an ordinary paragraph.
  const blocks = parseRichText('# A [m1]\n**B [m4]** [m1, m2][M3]\n\n![x](https://x.test)\n3. C\n\n4) D\n- E')
  expect(blocks.map(({ kind, lines }) => ({ kind, lines: lines.map(parseInline) }))).toEqual([
    {
      kind: 'paragraph',
      lines: [
        [bold('A '), citation('m1')],
        [bold('B '), citation('m4'), text(' '), citation('m1'), citation('m2'), text('[M3]')]
      ]
    },
    { kind: 'paragraph', lines: [[text('![x](https://x.test)')]] },
    { kind: 'numbers', lines: [[text('C')], [text('D')]] },
    { kind: 'bullets', lines: [[text('E')]] }
  ])
})

test('a very long chat is sent from a question on, which carries the mails of those before', () => {
  let chat = asked(EMPTY, 'First', mail('lease', 'The lease'))
  // One question and 125 rounds of answer and question make 251 turns. The 199 that are sent begin
  // at index 52, an even place and so a question.
  for (let round = 0; round < 125; round++) chat = asked(answered(chat, 'Yes.'), 'And?')
  const turns = toRequestTurns(chat)
  expect([chat.title, turns.length]).toEqual(['The lease', 199])
  expect(turns[0]).toMatchObject({ role: 'user', text: 'And?', mails: [{ ref: 'm1', subject: 'The lease' }] })
  // Mail ids are for this device; the request names mails by their refs.
  expect(JSON.stringify(turns)).not.toContain('mailId')
})
