import { expect, test } from 'vitest'
import { makeMessage } from '../../testing/make-message.ts'
import { parseSearchArgs } from './search-args.ts'
import { searchMail } from './search-mail.ts'

const find = (args: object, rows: Parameters<typeof searchMail>[0]) => {
  const parsed = parseSearchArgs(args)
  if ('error' in parsed) throw new Error(parsed.error)
  const { matches, total, partial } = searchMail(rows, parsed.search)
  return { uids: matches.map(({ uid }) => uid), total, partial }
}

const file = { id: '1', filename: 'Invoice.pdf', contentType: 'application/pdf', size: 1, inline: false }
const rows = [
  makeMessage({ uid: 1, subject: 'Our company picnic' }),
  makeMessage({ uid: 2, subject: 'Papers', attachments: [file] }),
  makeMessage({ uid: 3, from: { email: 'news@amazon.test' }, flags: { seen: true, flagged: false, answered: false } })
]

test('words are found in singular and plural, in file names too', () => {
  expect(find({ query: 'companies' }, rows).uids).toEqual([1])
  expect(find({ query: 'Invoices invoices  PDF' }, rows)).toEqual({ uids: [2], total: 1, partial: false })
})

test('where no mail has every word, those with the most come first', () => {
  expect(find({ query: 'picnic papers' }, rows)).toEqual({ uids: [2, 1], total: 2, partial: true })
  expect(find({ query: 'zebra' }, rows)).toEqual({ uids: [], total: 0, partial: false })
  expect(find({ query: 'zebra yak' }, rows)).toEqual({ uids: [], total: 0, partial: false })
})

test('filters narrow, and without words the newest come', () => {
  expect(find({ from: 'Amazon' }, rows).uids).toEqual([3])
  expect(find({ unread: 'true', limit: '1' }, rows)).toEqual({ uids: [2], total: 2, partial: false })
  expect(find({ has_attachment: true }, rows).uids).toEqual([2])
})

test.each([
  [{ after: 'tomorrow' }, 'Invalid search_mail arguments (after): "tomorrow" is not a date like 2026-09-01.'],
  [{ before: '2026-02-30' }, '(before): "2026-02-30" is not a date'],
  [{ unread: 'yes' }, '(unread)'],
  [{ limit: 2.5 }, '(limit)'],
  [{ query: 'x'.repeat(201) }, '(query)'],
  [7, 'Invalid search_mail arguments:']
])('%j is refused', (args, message) => {
  expect(parseSearchArgs(args)).toEqual({ error: expect.stringContaining(message) })
})

test('limits and words are brought into range', () => {
  const parsed = parseSearchArgs({ query: 'a b c d e f g h i', limit: 50, after: ' 2026-09-01 ' })
  expect(parsed).toMatchObject({ search: { limit: 20, after: new Date(2026, 8, 1).getTime() } })
  expect('search' in parsed && parsed.search.terms).toHaveLength(8)
})

test.each([
  ['“Grüße aus Köln”', 1],
  ['«grusse» "KOLN', 1],
  ["Where's lisbon?", 2],
  ['order #1005', 2],
  ['Plan – Ann’s C#', 2],
  ['ubersicht', 3],
  ['Übersicht.pdf', 3],
  ['회의', 4],
  ['мой', 4],
  ['احمد ـ', 4],
  ['ヨット', 4]
])('%s finds mail %i, however the two are written', (query, uid) => {
  const named = (uid: number, subject: string) => makeMessage({ uid, subject, from: { email: 'x@mail.test' } })
  const world = [
    named(1, 'Gru\u0308ße aus Köln'),
    named(2, "Where's the order 1005 of Ann's, C# plan Lisbon"),
    makeMessage({ uid: 3, subject: '회원 мои', attachments: [{ ...file, filename: 'U\u0308bersicht.pdf' }] }),
    named(4, 'Мои\u0306 회의 أحمد ﾖｯﾄ')
  ]
  expect(find({ query }, world)).toEqual({ uids: [uid], total: 1, partial: false })
})

test.each(['Ben Berg <ben@mail.test>', '"Berg, Ben" <BEN@mail.test>', 'Berg, Ben', 'garcia', '@mail.test'])(
  'from %s',
  (from) => {
    const sender = { name: 'Ben García Berg', email: 'ben@mail.test' }
    const others = [{ name: 'Ben Ek', email: 'ek@x.test' }, { email: 'berg@notmail.test' }]
    const people = [sender, ...others].map((each, index) => makeMessage({ uid: index + 1, from: each }))
    expect(find({ from }, people).uids).toEqual([1])
  }
)
