import { isCardNumber, isIban, isIdentityNumber } from './check-digits.ts'
import { findCodes, hideCodes, UNKNOWN_MAIL } from './hide-codes.ts'
import {
  ADDRESS_PART,
  ADDRESS_PASSWORD,
  CARD_NUMBER,
  CODE_AFTER_WORD,
  CODE_BEFORE_PHRASE,
  IBAN,
  IDENTITY_NUMBER,
  LABELLED_KEY,
  PASSWORD,
  PEM_BOUNDARY,
  RANDOM_RUN,
  SIGN_IN_PATH,
  URL_PARAMETER,
  VENDOR_KEY,
  WEB_ADDRESS,
  WEB_TOKEN_START
} from './secret-patterns.ts'

export const REDACTION_MARKERS = {
  password: '[redacted password]',
  code: '[redacted code]',
  key: '[redacted key]',
  card: '[redacted card number]',
  iban: '[redacted account number]',
  'id-number': '[redacted ID number]'
} as const

type SecretKind = keyof typeof REDACTION_MARKERS

/** Between the boundaries of a private key. */
export const MAX_KEY_BLOCK_CHARS = 8000

/** Replaces each secret by a marker that names its kind: for text that is only read. */
export function redactSecrets(text: string): string {
  return replaceSecrets(text, (kind) => REDACTION_MARKERS[kind])
}

/** The secrets as the text writes them. */
export function secretsIn(text: string): readonly string[] {
  const found = new Set<string>()
  replaceSecrets(text, (_, value) => {
    found.add(value)
    return value
  })
  return [...found]
}

/** Hides secrets behind numbered tokens and puts them back: for answers that the user keeps. */
export interface Placeholders {
  /** `known` are secrets that the text alone doesn't give away. */
  hide(text: string, known?: readonly string[]): string
  restore(answer: string): string
  /** Whether a text has all that was hidden. */
  areAllIn(text: string): boolean
}

/** Also as models miswrite it: in other brackets, or with blanks. */
const TOKEN = /(?:⟦|【|\[\[?) ?S ?([1-9]\d{0,3}) ?(?:⟧|】|\]\]?)/gi
const TEMPORARY_MARK = /\0(\d+)\0/g
const MARK_OR_WORDS = /\0\d+\0|[^\0]+/g

/** One for each request; its numbers go on from text to text. */
export function placeholders(): Placeholders {
  const hidden: string[] = []
  return {
    hide(text, known = []) {
      // Passes find secrets out of order, so tokens get their numbers afterwards.
      const found: string[] = []
      const unmark = (marked: string) => marked.replace(TEMPORARY_MARK, (_, index) => found[Number(index)] ?? '')
      const mark = (value: string) => `\0${found.push(unmark(value)) - 1}\0`
      const codes = [...known, ...findCodes({ ...UNKNOWN_MAIL, text })]
      return (
        replaceSecrets(text.replaceAll('\0', ''), (_, value) => mark(value))
          .replace(MARK_OR_WORDS, (piece) => (piece.startsWith('\0') ? piece : hideCodes(piece, codes, mark)))
          // What looked like a token before would be taken for ours in the answer.
          .replace(TOKEN, mark)
          .replace(TEMPORARY_MARK, (marked) => `⟦S${hidden.push(unmark(marked))}⟧`)
      )
    },
    restore: (answer) => answer.replace(TOKEN, (token, number) => hidden[Number(number) - 1] ?? token),
    areAllIn: (text) => hidden.every((value) => text.includes(value))
  }
}

type Hide = (value: string) => string
type Pass = (text: string, hide: Hide) => string

/** In this order: known formats before labels, identity numbers before they can pass for cards. */
const PASSES: readonly (readonly [SecretKind, Pass])[] = [
  ['key', hidePrivateKeys],
  ['key', (text, hide) => text.replace(WEB_TOKEN_START, (token, rest) => (rest ? hide(token) : token))],
  ['key', values(VENDOR_KEY)],
  ['key', values(LABELLED_KEY)],
  ['key', values(URL_PARAMETER)],
  ['key', hideSignInPaths],
  ['password', values(ADDRESS_PASSWORD)],
  ['password', values(PASSWORD, whole(looksLikePassword))],
  [
    'code',
    values(
      CODE_AFTER_WORD,
      whole((value) => /\d/.test(value))
    )
  ],
  ['code', values(CODE_BEFORE_PHRASE)],
  ['id-number', values(IDENTITY_NUMBER, whole(isIdentityNumber))],
  ['iban', values(IBAN, leadingGroups(isIban))],
  ['card', values(CARD_NUMBER, leadingGroups(isCardNumber))]
]

/** Puts what `mark` answers in place of each secret. */
export function replaceSecrets(text: string, mark: (kind: SecretKind, value: string) => string): string {
  return PASSES.reduce((current, [kind, pass]) => pass(current, (value) => mark(kind, value)), text)
}

/** How many characters at the start of a candidate are a secret; 0 when it is none. */
type Measure = (candidate: string) => number

/** Hides what the pattern finds. The search goes on inside a candidate that is no secret: the next may begin there. */
function values(pattern: RegExp, measure: Measure = (candidate) => candidate.length): Pass {
  return (text, hide) => {
    let result = ''
    let position = 0
    pattern.lastIndex = 0
    for (let match = pattern.exec(text); match; match = pattern.exec(text)) {
      const candidate = match.groups?.value ?? match[0]
      const start = pattern.lastIndex - candidate.length
      const length = measure(candidate)
      if (length > 0) {
        result += text.slice(position, start) + hide(candidate.slice(0, length))
        position = start + length
      }
      pattern.lastIndex = Math.max(start + length, match.index + 1)
    }
    return result + text.slice(position)
  }
}

function whole(isSecret: (candidate: string) => boolean): Measure {
  return (candidate) => (isSecret(candidate) ? candidate.length : 0)
}

/** A number runs into what follows it, an expiry date or "EUR": the longest start that passes the check is taken. */
function leadingGroups(isSecret: (compact: string) => boolean): Measure {
  return (candidate) => {
    const groups = candidate.split(/[ -]/)
    let compact = groups.join('')
    while (compact !== '' && !isSecret(compact)) compact = compact.slice(0, -(groups.pop()?.length ?? 0))
    return compact === '' ? 0 : compact.length + groups.length - 1
  }
}

/** "Your password is required" holds none. */
function looksLikePassword(value: string): boolean {
  return /[\d!#$%&*+\-/=@^_~]/.test(value) || (/[a-z]/.test(value) && /.[A-Z]/.test(value))
}

function hideSignInPaths(text: string, hide: Hide): string {
  return text.replace(WEB_ADDRESS, (address, host: string, path: string) =>
    SIGN_IN_PATH.test(path)
      ? host + path.replace(ADDRESS_PART, (part) => (RANDOM_RUN.test(part) ? hide(part) : part))
      : address
  )
}

function hidePrivateKeys(text: string, hide: Hide): string {
  let result = ''
  let position = 0
  const begun: RegExpExecArray[] = []
  for (const boundary of text.matchAll(PEM_BOUNDARY)) {
    if (boundary[1] === 'BEGIN') {
      begun.push(boundary)
      continue
    }
    const begin = begun.splice(0).find((each) => boundary.index - each.index - each[0].length <= MAX_KEY_BLOCK_CHARS)
    if (!begin) continue
    const end = boundary.index + boundary[0].length
    result += text.slice(position, begin.index) + hide(text.slice(begin.index, end))
    position = end
  }
  return result + text.slice(position)
}
