import { FORWARD_PREFIX, inAnyLanguage } from './mail-words.ts'
import { squashWhitespace } from './text.ts'

/** A one-line attribution or separator is shorter than this. */
export const MAX_LINE_LENGTH = 300
/** The block "From: … Sent: … To: …" that some clients put above a quote is shorter than this. */
const MAX_HEADER_LENGTH = 2000
/** In a header's lines, sender and date stand no further apart. */
const HEADER_LINES = 4

const FORWARD_SCAN_LENGTH = 20_000

const FROM = inAnyLanguage('from')
const SENT = inAnyLanguage('sent')
const WROTE = inAnyLanguage('wrote')
const FORWARDED = inAnyLanguage('forwarded')
const QUOTED = `(?:${inAnyLanguage('original')}|${FORWARDED})`

const ATTRIBUTION = new RegExp(`${WROTE}\\s*[:：]$`, 'i')
/** What is left for the second line when the first one is broken before the verb, or before or within the address. */
const LEFT_OVER = new RegExp(`^(?:(?:[^\\d<@]{0,60}[ <])?[^\\s@]{1,64}@[^\\s@]{1,200} )?${WROTE}\\s*[:：]$`, 'i')
/** Some languages do without a verb: "3 June 2026, Ann <ann@mail.test>:" */
const DATED_ADDRESS = /\p{Nd}.*<[^<>\s]+@[^<>\s]+>\s?[:：]\p{Default_Ignorable_Code_Point}*$/u
const DATE = /\p{Nd}{4}|\p{Nd}[.:/-]\p{Nd}/u

const NAMES_QUOTE = new RegExp(QUOTED, 'i')
const SEPARATOR = new RegExp(`^[-_=*\\s]*(?:original|${QUOTED})[-_=*\\s]*$`, 'i')
/** Labels and values may stand in elements of their own, with nothing between them. Phones put a separator above. */
const HEADER = new RegExp(
  `^(?:[-_=*]{3,}\\s*${QUOTED}\\s*[-_=*]{3,}\\s*)?${FROM}\\s*[:：].{1,600}?${SENT}\\s*[:：]`,
  'i'
)
const FROM_LINE = new RegExp(`^\\*?${FROM}\\s*[:：]`, 'i')
const SENT_LINE = new RegExp(`^\\*?${SENT}\\s*[:：]`, 'i')

/** The first letters of a sender's label, which may be all that the first element of a header holds. */
const FROM_INITIALS = FROM.match(/(?<=[:|])\p{L}/gu)?.join('')
const HEADER_START = new RegExp(`^\\s*(?:${FROM}|${QUOTED}|original|[-_=*]|[${FROM_INITIALS}]\\S{0,8}\\s*$)`, 'i')

const FORWARD_MARKER = new RegExp(`---\\s*${FORWARDED}|${FORWARDED}\\s*[:：]`, 'i')
const LIST_TAG = /^\s*\[[^\]]*\]/

/** Whether the text introduces a quoted message, in one line or with its header. */
export function isAttribution(text: string): boolean {
  const line = squashWhitespace(text)
  if (line === '') return false
  return (line.length < MAX_LINE_LENGTH && (saysWhoWrote(line) || NAMES_QUOTE.test(line))) || isQuoteHeader(line)
}

/** Whether the text is the header of a quoted message, or a line like "----- Original Message -----". */
export function isQuoteHeader(text: string): boolean {
  const line = squashWhitespace(text)
  if (line === '' || line.length >= MAX_HEADER_LENGTH) return false
  return HEADER.test(line) || isSeparator(line)
}

/** A quick look at how a text begins: false when nothing that begins so can be a quote header. */
export function mayBeginHeader(text: string): boolean {
  return HEADER_START.test(text)
}

/** Where the line that introduces a quote begins: some clients break it in two. -1 when this one introduces none. */
export function attributionStart(lines: readonly string[], last: number): number {
  const [before = '', line = ''] = [lines[last - 1], lines[last]].map((each) => squashWhitespace(each ?? ''))
  const whole = isAttribution(line)
  const continues = (DATE.test(before) || before.includes('@')) && saysWhoWrote(`${before} ${line}`)
  if (continues && (!whole || LEFT_OVER.test(line))) return last - 1
  return whole ? last : -1
}

/** What the mail's writer wrote, without signature, quotes and history. The lines come trimmed. */
export function ownLines(lines: readonly string[]): readonly string[] {
  const ends = lines.keys().map((index) => historyStart(lines, index))
  const end = ends.find((index) => index !== -1) ?? lines.length
  return lines.slice(0, end).filter((line) => !line.startsWith('>'))
}

/** Whether the mail passes another one on, which then is what the reader wants to see. */
export function isForwardedMail(subject: string | undefined, body: string): boolean {
  return (
    FORWARD_PREFIX.test((subject ?? '').replace(LIST_TAG, '')) ||
    FORWARD_MARKER.test(body.slice(0, FORWARD_SCAN_LENGTH))
  )
}

/** Where the history begins whose first sign is in this line. "Here is what Ann wrote:" alone ends no letter. */
function historyStart(lines: readonly string[], index: number): number {
  const line = lines[index] ?? ''
  if (line === '') return -1
  if (line === '--' || isSeparator(line) || beginsHeader(lines, index)) return index
  const start = /[:：][^:：\p{L}]*$/u.test(line) ? attributionStart(lines, index) : -1
  if (start === -1) return -1
  const attribution = lines.slice(start, index + 1).join(' ')
  const below = lines.slice(index + 1, index + HEADER_LINES).find((next) => next !== '')
  return (saysWhoWrote(attribution) && DATE.test(attribution)) || below?.startsWith('>') ? start : -1
}

function beginsHeader(lines: readonly string[], index: number): boolean {
  const [line = '', ...others] = lines.slice(index, index + HEADER_LINES)
  if (FROM_LINE.test(line)) return others.some((next) => SENT_LINE.test(next))
  // "Date: … From: …" is an appointment, unless it names a sender.
  return SENT_LINE.test(line) && others.some((next) => FROM_LINE.test(next) && next.includes('@'))
}

function isSeparator(line: string): boolean {
  return line.length < MAX_LINE_LENGTH && /[-_=*]{3}/.test(line) && SEPARATOR.test(line)
}

function saysWhoWrote(line: string): boolean {
  return line.length < MAX_LINE_LENGTH && (ATTRIBUTION.test(line) || DATED_ADDRESS.test(line))
}
