/*
 * Checks which spellings searchTest treats as the same text, and which it must keep apart. Each
 * case builds a message from a few fields, and makeMessage fills in the rest.
 */
import { expect, test } from 'vitest'
import { makeMessage } from '../testing/make-message.ts'
import { searchTest } from './list-search.ts'

/**
 * The name stands only among the recipients, so the search finds it when outgoing is true and
 * misses it otherwise.
 */
const toBo = { to: [{ name: 'Bo Ek', email: 'bo@x.test' }] }

// Cases that expect false guard against matching too much. "ß" needs "ss" or "ß", so "strase"
// fails. The words of "li an" must each begin a word of the name, and in "Julian" neither does.
// "a|b" is escaped, or it would match a lone "a".
test.each([
  ['résumé', { subject: 'My re\u0301sume\u0301' }, false, true],
  ['RE\u0301SUME\u0301', { subject: 'My résumé' }, false, true],
  ['perche', { subject: 'E perché no?' }, false, true],
  ["PERCHÈ L'ORDINE", { subject: 'Perché l’ordine' }, false, true],
  ['straße', { subject: 'strase' }, false, false],
  ['straße', { subject: 'STRASSE' }, false, true],
  ['Weiss', { subject: 'Weiß GmbH' }, false, true],
  ['й', { subject: 'и' }, false, false],
  ['ايجار', { subject: 'عقد الإيجار' }, false, true],
  ['مَحضَر', { subject: 'محضر الجلسة' }, false, true],
  ['محضر', { subject: 'مَحـضَر' }, false, true],
  ['عقد', { subject: 'عهد' }, false, false],
  ['ロゴ 3点', { subject: 'ﾛｺﾞ　３点' }, false, true],
  ['ﾛｺﾞ　３点', { subject: 'ロゴ 3点' }, false, true],
  ['田中一郎', { from: { name: '田中 一郎', email: 't@x.test' } }, false, true],
  ['jorg m', { from: { name: 'Müller, Jörg (IT)', email: 'j@x.test' } }, false, true],
  ['li an', { from: { name: 'Müller, Julian', email: 'j@x.test' } }, false, false],
  ['ISPARTA İLİ', { subject: 'ısparta ili' }, false, true],
  ['счет', { subject: 'СЧЁТ' }, false, true],
  ['ΤΙΜΟΛΟΓΙΟ', { subject: 'Τιμολόγιο' }, false, true],
  ['견적서송부', { subject: '견적서 송부'.normalize('NFD') }, false, true],
  ['bo ek', toBo, true, true],
  ['bo ek', toBo, false, false],
  ['a|b', { subject: 'a' }, false, false]
])('"%s" in %j, outgoing %s: %s', (search, fields, outgoing, found) => {
  expect(searchTest(search, outgoing)(makeMessage(fields))).toBe(found)
})
