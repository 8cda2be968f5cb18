import type { MailAddress } from '../../shared/email-address.ts'
import type { RowTest } from './conversations.ts'

/**
 * The list's own search: the text as it stands, in subject, sender or preview. An expression finds it in any case
 * and with any accents as quickly as a look through copies without them would, which the first key would have to make.
 * Recipients count only where rows name them: elsewhere the user's own name would find everything.
 */
export function searchTest(search: string, outgoing: boolean): RowTest {
  const text = search.trim()
  if (text === '') return () => true
  const needle = new RegExp(Array.from(text.normalize('NFC'), spellings).join(''), 'iu')
  const names = ({ name = '', email }: MailAddress) => needle.test(name) || needle.test(email)
  return ({ subject, from, to, cc, snippet }) =>
    needle.test(subject) || names(from) || needle.test(snippet) || (outgoing && (to.some(names) || cc.some(names)))
}

const APOSTROPHES = "'’"
const ACCENTS = '[\u0300-\u036f]*'
/** Every Latin letter with an accent, by the one without. */
const ACCENTED = Map.groupBy(
  Array.from({ length: 0x1f00 - 0xc0 }, (_, index) => String.fromCharCode(0xc0 + index)).filter(
    (letter) => letter !== letter.normalize('NFD')
  ),
  baseOf
)

/** An accent is part of its letter on most systems, and a character of its own on a Mac. */
function spellings(letter: string): string {
  const base = baseOf(letter)
  if (/[a-z]/.test(base)) return `[${base}${ACCENTED.get(base)?.join('') ?? ''}]${ACCENTS}`
  if (APOSTROPHES.includes(letter)) return `[${APOSTROPHES}]`
  return `(?:${RegExp.escape(letter)}|${RegExp.escape(letter.normalize('NFD'))})`
}

function baseOf(letter: string): string {
  return letter.normalize('NFD').charAt(0).toLowerCase()
}
