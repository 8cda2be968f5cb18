import { wholeWord, withoutPrefixes } from '../mail-words.ts'
import { WORD_CHARACTER } from '../result-texts.ts'
import { FOLLOWED_BY_UNIT, NON_AUTH_CONTEXT, STRONG, YEAR, YOUR_CODE } from './code-words.ts'
import { secretNames } from './secret-names.ts'
import { codeInSubject, codesInLines } from './verification-code.ts'

// The secret finder knows a code only by the words right beside it. A mail as a whole says more: its subject may
// tell what the number in its text is. Whatever leaves the computer loses these codes, too.

/** As much of a mail as a prompt takes: a long exchange has its codes far down. */
export const MAX_CODE_SEARCH_CHARS = 60_000
/** Further down, "code" alone is mostly that of an error, a customer or a colour. */
const MAX_GENERIC_CHARS = 4000
const MAX_SUBJECT_CHARS = 300
const MAX_CODES = 20
const QUOTE_MARKS = /^[>\s]+/

/** "Your Acme code", but not "Your code review". */
const YOUR_CODE_AS_SUBJECT = new RegExp(`${YOUR_CODE}(?:\\P{L}*$|\\s(?:for|to|is)\\b)`, 'iu')
/** Stands by itself: no year, and no part of an address, a date, a price or a telephone number. */
const NUMBER = /(?<![\w@./#$€£¥=+-]|\d[ ,:])(?!(?:19|20)\d\d\b)(?:\d{3}[ -]\d{3}|\d{4,8})(?![\w@]|[./:,-]\w| \d)/g
const YOUR_CODE_IS = new RegExp(
  `${YOUR_CODE}(?:\\s?${wholeWord(secretNames('is'))}\\s?:?|\\s?:)\\s{0,4}\\W?(${NUMBER.source})`,
  'giu'
)

export interface MailWithCodes {
  readonly subject: string
  readonly text: string
  readonly hasListUnsubscribe: boolean
}

/** For text whose mail isn't known: it may have gone to many, where "code" alone means a coupon. */
export const UNKNOWN_MAIL = { subject: '', hasListUnsubscribe: true } as const

/** The codes that the mail or what it quotes brings, and the numbers that are likely to be one. */
export function findCodes(mail: MailWithCodes): readonly string[] {
  const subject = withoutPrefixes(mail.subject.slice(0, MAX_SUBJECT_CHARS))
  const text = `${subject}\n${mail.text.slice(0, MAX_CODE_SEARCH_CHARS)}`
  if (!/\d/.test(text)) return []
  const all = linesOf(text)
  const lines = all.filter((line) => !NON_AUTH_CONTEXT.test(line))
  const plain = lines.join('\n')
  const shown = NON_AUTH_CONTEXT.test(subject)
    ? []
    : [
        codeInSubject(subject, !mail.hasListUnsubscribe),
        ...codesInLines(all, subject, false),
        ...codesInLines(linesOf(text.slice(0, MAX_GENERIC_CHARS)), subject, !mail.hasListUnsubscribe)
      ]
  const named = [
    ...shown.filter((code) => code !== null && !YEAR.test(code)),
    ...Array.from(plain.matchAll(YOUR_CODE_IS), ([, number]) => number),
    ...lines.map((line) => (STRONG.mention.test(line) ? firstNumberIn(line) : undefined))
  ].filter((code) => typeof code === 'string')
  if (named.length > 0) return [...new Set(named)].slice(0, MAX_CODES)

  const announces = STRONG.mention.test(subject) || YOUR_CODE_AS_SUBJECT.test(subject)
  const first = announces && !NON_AUTH_CONTEXT.test(subject) ? firstNumberIn(plain) : undefined
  return first ? [first] : []
}

/** The text without these codes, however it groups their digits: a summary may write "482 913" for "482913". */
export function hideCodes(text: string, codes: readonly string[], mark = (_code: string) => '[redacted code]'): string {
  if (codes.length === 0) return text
  const spellings = codes.map((code) => [...code.replace(/[ -]/g, '')].map(RegExp.escape).join('[\\s-]{0,8}'))
  const pattern = new RegExp(`(?<!${WORD_CHARACTER})(?:${spellings.join('|')})(?!${WORD_CHARACTER})`, 'giu')
  return text.replace(pattern, (code) => mark(code))
}

function linesOf(text: string): readonly string[] {
  return text.split('\n').map((line) => line.replace(QUOTE_MARKS, '').trim())
}

function firstNumberIn(text: string): string | undefined {
  return text
    .matchAll(NUMBER)
    .find(({ 0: number, index }) => !FOLLOWED_BY_UNIT.test(text.slice(index + number.length)))?.[0]
}
