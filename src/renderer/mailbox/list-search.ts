import type { MailAddress } from '../../shared/email-address.ts'
import type { RowTest } from './conversations.ts'
import { plainLetters } from './lookup/plain-letters.ts'

/**
 * The list's own search: the text as it stands, in subject, sender or preview. An expression finds it in any case
 * and with any accents as quickly as a look through copies without them would, which the first key would have to make.
 * Recipients count only where rows name them: elsewhere the user's own name would find everything.
 */
export function searchTest(search: string, outgoing: boolean): RowTest {
  const text = search.trim()
  if (text === '') return () => true
  const typed = text
    .replace(OTHER_WIDTH, (letters) => letters.normalize('NFKC'))
    .normalize('NFC')
    .replace(ARABIC_MARKS, '')
  const needle = expressionFor(typed)
  const words = typed.split(/\s+/).map((word) => expressionFor(word, '(?<!\\p{L})'))
  // "Lee, Ann (IT)" is looked for as "Ann Lee", too.
  const hasEachWord = (name: string) => words.length > 1 && name.includes(',') && words.every((word) => word.test(name))
  const names = ({ name = '', email }: MailAddress) => needle.test(name) || needle.test(email) || hasEachWord(name)
  return ({ subject, from, to, cc, snippet }) =>
    needle.test(subject) || names(from) || needle.test(snippet) || (outgoing && (to.some(names) || cc.some(names)))
}

function expressionFor(text: string, before = ''): RegExp {
  return new RegExp(before + text.replace(/ss|./gisu, spellings), 'iu')
}

/** The accented letters, and the printed apostrophe, by what may be typed for them. */
const VARIANTS = Map.groupBy(
  ['’', ...Array.from({ length: 0x2000 - 0xc0 }, (_, index) => String.fromCharCode(0xc0 + index))].filter((letter) =>
    /['a-zα-ωе]/.test(plainLetters(letter))
  ),
  plainLetters
)

/** Arabic letters that are typed for one another, and the marks between letters that are mostly left out. */
const ARABIC_ALIKE = ['اأإآٱ', 'يى', 'هة']
const ARABIC_MARKS = /[\u0640\u064b-\u0655]/g

/** Japanese is typed with digits and Latin letters of either width, and some write narrow katakana. */
const OTHER_WIDTH = /[\u3000\uff01-\uff9f]+/g
const WIDTHS = new Map(
  ['\u3000', ...Array.from({ length: 0x9f }, (_, index) => String.fromCharCode(0xff01 + index))].map((letter) => [
    letter.normalize('NFKC'),
    letter
  ])
)

/** An accent is part of its letter on most systems, and a character of its own on a Mac. */
function spellings(letter: string): string {
  // In capitals and in Switzerland, "ß" is written "ss".
  if (/^(?:ss|ß)$/iu.test(letter)) return `(?:${spellings('s').repeat(2)}|ß)`
  const plain = plainLetters(letter)
  const variants = plain.length === 1 ? VARIANTS.get(plain) : undefined
  if (variants) return `[${plain}${variants.join('')}${WIDTHS.get(plain) ?? ''}][\u0300-\u036f]*`
  if (/\p{Script=Arabic}/u.test(letter)) {
    return `[${ARABIC_ALIKE.find((alike) => alike.includes(letter)) ?? letter}]${ARABIC_MARKS.source}*`
  }
  // Between a family name and the given one, some put a blank.
  if (/\p{Script=Han}/u.test(letter)) return `${letter}\\s?`
  const parts = letter.normalize('NFD')
  // Koreans don't agree on where to put one.
  if (/\p{Script=Hangul}/u.test(letter)) return `(?:${letter}|${parts})\\s?`
  const otherWidth = Array.from(parts, (part) => WIDTHS.get(part) ?? part).join('')
  return `(?:${[letter, parts, otherWidth].map(RegExp.escape).join('|')})`
}
