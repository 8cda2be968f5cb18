import { expect, test } from 'vitest'
import type { MessageRow } from '../../store/message-row.ts'
import { makeMessage } from '../../testing/make-message.ts'
import { buildContacts, isTypedAs, type MailPlace, suggestContacts } from './contacts.ts'
import { pastedRecipients, recipientToken, takenAddresses, withSuggestion } from './recipient-text.ts'

const PLACES: Record<string, MailPlace> = { Sent: 'sent', Junk: 'discarded' }
const me = { email: 'me@example.org' }
const address = (name: string) => ({ email: `${name}@example.org` })
const contactsOf = async (...messages: MessageRow[]) => {
  const pages = messages.map((message) => [message])
  const contacts = await buildContacts(pages, ['ME@example.org'], ({ folder }) => PLACES[folder] ?? 'other')
  return contacts.map(({ address }) => address)
}
const received = (name: string, uid: number, fields = {}) => makeMessage({ from: address(name), uid, ...fields })
const sent = (uid: number, ...names: string[]) => makeMessage({ from: me, to: names.map(address), uid, folder: 'Sent' })

test('those the user writes to come first, then the latest', async () => {
  const hers = [1, 2, 3, 4, 5].map((uid) => received('ann', uid))
  expect(await contactsOf(...hers, sent(6, 'bob'), sent(7, 'bob'), received('cat', 8), received('dan', 9))).toEqual(
    ['bob', 'ann', 'dan', 'cat'].map(address)
  )
})

test('machines, newsletters and the user are nobody to write to, unless the user did', async () => {
  const newsletter = { hasListUnsubscribe: true }
  expect(
    await contactsOf(
      received('no-reply', 1),
      received('shop.notifications', 2),
      received('do-not-reply', 3),
      received('news', 4, newsletter),
      received('offers', 5, { category: 'promotions' }),
      received('club', 6, newsletter),
      sent(7, 'me', 'club'),
      received('noreplyson', 8)
    )
  ).toEqual(['club', 'noreplyson'].map(address))
})

test('mail forged in the user’s name and spam bring nobody in', async () => {
  const forged = { ...sent(1, 'crook'), folder: 'INBOX' }
  expect(await contactsOf(forged, received('spammer', 2, { folder: 'Junk' }), received('boss', 3))).toEqual([
    address('boss')
  ])
})

test('a name seen later is kept', async () => {
  const named = { name: 'Ann Lee', email: 'ANN@example.org' }
  expect(await contactsOf(received('ann', 1), makeMessage({ from: named, uid: 2 }))).toEqual([
    { name: 'Ann Lee', email: 'ann@example.org' }
  ])
})

const people = [
  { name: 'Ann Lee', email: 'al@example.org' },
  { email: 'ann.lee@example.org' },
  { name: 'Léonard', email: 'nardo@example.org' },
  { name: 'Colleen', email: 'colleen@example.org' },
  { name: '田中 一郎', email: 'tanaka@x.test' },
  { name: 'Müller, Dr. Jan-Ole', email: 'jom@x.test' }
].map((address) => ({ address, score: 1 }))

test.each([
  ['lee', [0, 1]],
  ['LE', [0, 1, 2]],
  ['ann.l', [1]],
  ['ann lee', [0]],
  ['example', [0, 1, 2, 3]],
  ['田中一', [4]],
  ['一郎', [4]],
  ['jan-ole mü', [5]],
  ['muller j', [5]],
  ['muller m', []],
  ['een', []],
  [' ', []]
])('"%s" may mean %j', (query, expected) => {
  expect(suggestContacts(people, query, new Set())).toEqual(expected.map((index) => people[index]))
})

test.each([
  ['ann l', ['Lee, Ann (IT)', 'Ann Long']],
  ['a lee', ['Lee, Ann (IT)']],
  ['van der b', ['van der Berg, Jan', 'van der Meer, Bea']]
])('“%s” means, in this order: %j', (query, expected) => {
  const names = ['van der Meer, Bea', 'Lee, Ann (IT)', 'Ann Long', 'van der Berg, Jan']
  const known = names.map((name) => ({ address: { name, email: 'x@x.test' }, score: 1 }))
  expect(suggestContacts(known, query, new Set()).map(({ address }) => address.name)).toEqual(expected)
})

test('who is in the field already is not suggested again', () => {
  const taken = takenAddresses('"Lee, Ann" <AL@example.org>, ann')
  expect(suggestContacts(people, 'lee', taken, 1)).toEqual([people[1]])
})

test.each([
  ['', '', 0],
  ['ann@x.test, bo', 'bo', 12],
  ['ann@x.test;  bo ', 'bo', 13],
  ['"Lee, An', '"Lee, An', 0],
  ['"Lee, Ann" <a@x.test>, bo', 'bo', 23]
])('of "%s" is being typed: "%s"', (field, text, start) => {
  expect(recipientToken(field)).toEqual({ text, start })
  expect(withSuggestion(field, { name: 'Lee, Bo', email: 'b@x.test' })).toBe(
    `${field.slice(0, start)}"Lee, Bo" <b@x.test>, `
  )
})

test('a surname that was typed with its comma belongs to the person who is chosen', () => {
  const lee = { name: 'Lee, Ann', email: 'a@x.test' }
  expect(withSuggestion('bo@x.test, lee, an', lee)).toBe('bo@x.test, "Lee, Ann" <a@x.test>, ')
  expect(withSuggestion('bo@x.test, li, an', lee)).toBe('bo@x.test, li, "Lee, Ann" <a@x.test>, ')
})

test.each([
  [true, 'muller, jorg', 'Müller, Jörg'],
  [true, 'Müller, j', 'Müller Dr., Hans Jörg (IT)'],
  [true, 'berg, a', 'van der Berg, Anna'],
  [true, 'müller, j', 'Hans Jörg Müller'],
  [false, 'Lee, a', 'Leeman, Ann'],
  [false, 'Müller, m', 'Müller, Jörg'],
  [false, 'ann, lee', 'Ann Lee'],
  [false, 'ann, lee', 'Ann Lee, PhD']
])('%s: "%s" was typed for "%s"', (expected, typed, name) => {
  const [surname = '', others = ''] = typed.split(', ')
  expect(isTypedAs({ name, email: 'a@x.test' }, surname, others)).toBe(expected)
})

test.each([
  ['ann@x.test\r\nbo@x.test\r\n', 'ann@x.test, bo@x.test'],
  ['Lee, Ann <ann@x.test>; Bo <bo@x.test>;', '"Lee, Ann" <ann@x.test>, Bo <bo@x.test>'],
  ['Lee, Ann\tann@x.test\nBo\tLee\tbo@x.test', '"Lee, Ann" <ann@x.test>, Bo Lee <bo@x.test>'],
  ['ann@x.test\tAnn\t0171 1\nBo\tbo@x.test\t0171 2', 'Ann <ann@x.test>, Bo <bo@x.test>'],
  ['Lee\tann@x.test\tbo@x.test', 'ann@x.test, bo@x.test'],
  ['Ann\tannx.test\nBo and Al\tbo@x.test, al@x.test', 'Ann <annx.test>, bo@x.test, al@x.test'],
  ['"Lee, Ann" <ann@x.test>, Bo <bo@x.test>', '"Lee, Ann" <ann@x.test>, Bo <bo@x.test>']
])('%j is pasted as %s', (copied, pasted) => {
  expect(pastedRecipients(copied)).toBe(pasted)
})
