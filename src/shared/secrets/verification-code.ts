import type { MailCategory } from '../categorize.ts'
import { htmlToText, isHtmlSource, normalizeWhitespace } from '../html-to-text.ts'
import {
  AUTH_CONTEXT,
  type CodePhrases,
  DISCUSSION_SUBJECT,
  FOLLOWED_BY_UNIT,
  GENERIC,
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
const REPLY_BOUNDARY = /^(?:On .{5,200}wrote:|-{2,}\s*(?:original|forwarded) message\s*-{2,}|--)$/i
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
  if (input.hasCalendarInvite || DISCUSSION_SUBJECT.test(subject) || NON_AUTH_CONTEXT.test(subject)) return null
  // "Code" alone can mean anything in mail that was sent to many.
  const allowGeneric = !input.hasListUnsubscribe || input.category === 'verification'
  return (
    extractFromSubject(subject, allowGeneric) ??
    firstOf(readableTexts(input), (text) => extractFromLines(bodyLines(text), subject, allowGeneric))
  )
}

function extractFromSubject(subject: string, allowGeneric: boolean): string | null {
  const text = stripUrls(subject)
  if (NON_AUTH_CONTEXT.test(text)) return null
  const patterns = [STRONG.after, STRONG.before, SUBJECT_VERIFY_TRAILING]
  const generic = allowGeneric ? [GENERIC.before, GENERIC.after] : []
  return firstOf([...patterns, ...generic], (pattern) => firstInlineMatch(text, pattern))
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

/** The sender's own lines. */
function bodyLines(text: string): readonly string[] {
  const lines = text.split('\n').map((line) => line.trim())
  const boundary = lines.findIndex((line) => REPLY_BOUNDARY.test(line))
  const own = boundary === -1 ? lines : lines.slice(0, boundary)
  return own.filter((line) => line !== '' && !line.startsWith('>'))
}

function extractFromLines(lines: readonly string[], subject: string, allowGeneric: boolean): string | null {
  const code = extractNamed(lines, STRONG)
  if (code !== null || !allowGeneric) return code
  return [subject, ...lines].some((line) => AUTH_CONTEXT.test(line)) ? extractNamed(lines, GENERIC) : null
}

/** The first code that a line names with these phrases, in the line itself or alone on one nearby. */
function extractNamed(lines: readonly string[], { mention, after, before }: CodePhrases): string | null {
  return firstOf(lines.entries(), ([index, line]) => {
    const text = stripUrls(line)
    const surroundings = lines.slice(Math.max(0, index - 1), index + 2).join(' ')
    if (!mention.test(text) || NON_AUTH_CONTEXT.test(surroundings)) return null
    return firstInlineMatch(text, after) ?? firstInlineMatch(text, before) ?? nearbyStandalone(lines, index)
  })
}

function firstInlineMatch(text: string, pattern: RegExp): string | null {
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
