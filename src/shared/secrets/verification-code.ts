import type { MailCategory } from '../categorize.ts'
import { htmlToText, isHtmlSource, normalizeWhitespace } from '../html-to-text.ts'
import { ownLines } from '../quote-text.ts'
import {
  AUTH_CONTEXT,
  type CodePhrases,
  FOLLOWED_BY_UNIT,
  GENERIC,
  isDiscussion,
  NON_AUTH_CONTEXT,
  STRONG,
  SUBJECT_VERIFY_TRAILING,
  YEAR
} from './code-words.ts'

const MAX_SUBJECT_CHARS = 300
const MAX_SOURCE_CHARS = 200_000
const MAX_TEXT_CHARS = 4000
/** A line that holds a code and nothing else is no longer. */
const MAX_STANDALONE_CHARS = 24
const UNIT_LOOK_AHEAD = 24
const NEARBY_LINES = [1, 2, 3, -1] as const

const URL_PATTERN = /https?:\/\/[^\s<>()[\]"']{1,2048}/gi
const SPACED_DIGITS = /^\d(?:[ \t]+\d){3,7}$/
const GROUPED_DIGITS = /^\d{2,4}(?:[ \t]+\d{2,4}){1,2}$/
const COMPACT = /^(?=.*\d)[A-Z\d][A-Z\d-]{2,10}[A-Z\d]$/
const AMOUNT =
  /^\d+(?:st|nd|rd|th|mins?|hrs?|secs?|days?|hours?|minutes?|seconds?|px|em|rem|pt|kb|mb|gb|am|pm|usd|eur|gbp|cny|jpy)$/i
const PROTOCOL = /^(?:2fa|mfa|utf-?8|sha-?256|(?:tls|http|h)\d|ipv[46])$/i
const WORD_WITH_NUMBER = /^(?:step|page|line|item|part|room|code|pin|v|ver|ios|mac|win)\d+$/i

/** What the detector reads of a mail. */
export interface CodeInput {
  readonly subject: string
  readonly text?: string | undefined
  readonly html?: string | undefined
  readonly snippet?: string | undefined
  readonly category: MailCategory
  readonly hasCalendarInvite: boolean
  readonly hasListUnsubscribe: boolean
}

/** The one-time code that a mail brings for signing in somewhere, or null. */
export function extractVerificationCode(input: CodeInput): string | null {
  const subject = input.subject.slice(0, MAX_SUBJECT_CHARS)
  if (input.hasCalendarInvite || isDiscussion(subject) || NON_AUTH_CONTEXT.test(subject)) return null
  // "Code" alone can mean anything in mail that was sent to many.
  const allowGeneric = !input.hasListUnsubscribe || input.category === 'verification'
  return (
    codeInSubject(subject, allowGeneric) ??
    firstOf(readableTexts(input), (text) => {
      const lines = ownLines(text.split('\n').map((line) => line.trim()))
      return codesInLines(lines, subject, allowGeneric).next().value ?? null
    })
  )
}

export function codeInSubject(subject: string, allowGeneric: boolean): string | null {
  const text = stripUrls(subject)
  if (NON_AUTH_CONTEXT.test(text)) return null
  const strong = STRONG.mention.test(text) ? [STRONG.after, STRONG.before] : []
  const generic = allowGeneric ? [GENERIC.before, GENERIC.after] : []
  return firstOf([...strong, SUBJECT_VERIFY_TRAILING, ...generic], (pattern) => firstInlineMatch(text, pattern))
}

/** The mail's text, then its HTML as text where that says something else. */
export function* readableTexts({ text = '', html = '', snippet = '' }: CodeInput): Generator<string> {
  const source = text.slice(0, MAX_SOURCE_CHARS)
  const plain = (isHtmlSource(source) ? htmlToText(source) : normalizeWhitespace(source)).slice(0, MAX_TEXT_CHARS)
  if (plain !== '') yield plain
  const rendered = htmlToText(html.slice(0, MAX_SOURCE_CHARS)).slice(0, MAX_TEXT_CHARS)
  if (rendered !== '' && rendered !== plain) yield rendered
  if (plain === '' && rendered === '') yield normalizeWhitespace(snippet).slice(0, MAX_TEXT_CHARS)
}

/** The codes that a mail's trimmed lines name, the surest first. */
export function* codesInLines(
  lines: readonly string[],
  subject: string,
  allowGeneric: boolean
): Generator<string, undefined> {
  const written = lines.filter((line) => line !== '')
  let found = false
  for (const code of codesNamed(written, STRONG)) {
    found = true
    yield code
  }
  if (found || !allowGeneric || ![subject, ...written].some((line) => AUTH_CONTEXT.test(line))) return
  yield* codesNamed(written, GENERIC)
}

/** What each line names with these phrases, in the line itself or alone on one nearby. */
function* codesNamed(lines: readonly string[], { mention, after, before }: CodePhrases): Generator<string> {
  for (const [index, line] of lines.entries()) {
    const text = stripUrls(line)
    const surroundings = lines.slice(Math.max(0, index - 1), index + 2).join(' ')
    if (!mention.test(text) || NON_AUTH_CONTEXT.test(surroundings)) continue
    const code = firstInlineMatch(text, after) ?? firstInlineMatch(text, before) ?? nearbyStandalone(lines, index)
    if (code !== null) yield code
  }
}

function firstInlineMatch(text: string, pattern: RegExp): string | null {
  if (!/\d/.test(text)) return null
  return firstOf(text.matchAll(pattern), ({ 0: match, 1: token = '', index }) => {
    const end = index + match.length
    return FOLLOWED_BY_UNIT.test(text.slice(end, end + UNIT_LOOK_AHEAD)) ? null : normalizeCode(token)
  })
}

function nearbyStandalone(lines: readonly string[], index: number): string | null {
  return firstOf(NEARBY_LINES, (distance) => {
    const line = stripUrls(lines[index + distance] ?? '').trim()
    return line.length <= MAX_STANDALONE_CHARS ? normalizeCode(line, { standalone: true }) : null
  })
}

/** A candidate as it is typed elsewhere, or null for dates, amounts and names with numbers. */
function normalizeCode(raw: string, { standalone = false } = {}): string | null {
  const text = raw
    .trim()
    .replace(/^["'“‘「[(*`]+/, '')
    .replace(/["'”’」\]).*`,;:!?]+$/, '')
    .trim()
  const digits = SPACED_DIGITS.test(text) || GROUPED_DIGITS.test(text)
  if (standalone && !digits && !COMPACT.test(text)) return null
  const code = text.replace(/[ \t]/g, '')
  const bare = code.replaceAll('-', '')
  if (/^-|-$|--/.test(code) || bare.length < 4 || bare.length > 10 || !/\d/.test(bare) || isDateShape(code)) return null
  if (AMOUNT.test(bare) || PROTOCOL.test(code) || WORD_WITH_NUMBER.test(bare)) return null
  return standalone && YEAR.test(bare) ? null : code
}

function isDateShape(text: string): boolean {
  const yearFirst = /^(?:19|20)\d\d-(\d\d)(?:-(\d\d))?$/.exec(text)
  if (yearFirst) return isMonth(yearFirst[1]) && isDay(yearFirst[2] ?? '1')
  const yearLast = /^(\d{1,2})-(\d{1,2})-(?:19|20)\d\d$/.exec(text)
  if (!yearLast) return false
  const [, first, second] = yearLast
  return (isMonth(first) && isDay(second)) || (isMonth(second) && isDay(first))
}

function isMonth(text: string | undefined): boolean {
  return Number(text) >= 1 && Number(text) <= 12
}

function isDay(text: string | undefined): boolean {
  return Number(text) >= 1 && Number(text) <= 31
}

function stripUrls(text: string): string {
  return text.replace(URL_PATTERN, ' ')
}

function firstOf<Item>(items: Iterable<Item>, find: (item: Item) => string | null): string | null {
  for (const item of items) {
    const found = find(item)
    if (found !== null) return found
  }
  return null
}
