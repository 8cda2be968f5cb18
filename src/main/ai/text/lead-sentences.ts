import { GREETING, inAnyLanguage } from '../../../shared/mail-words.ts'
import { ownLines } from '../../../shared/quote-text.ts'
import { shortenText } from '../../../shared/text.ts'

const SCAN_CHARS = 20_000
const MAX_SENTENCES = 2
const MAX_SENTENCE_CHARS = 200
const MIN_WORDS = 3
const MIN_CJK_CHARS = 6
const MAX_GREETING_CHARS = 60

const CJK = '\\u3040-\\u30ff\\u3400-\\u9fff\\uac00-\\ud7af'
const CJK_CHARACTER = new RegExp(`[${CJK}]`, 'g')
/** Thai puts its blanks between sentences, not words. So many letters are three words or more. */
const LONG_THAI = /[\u0e00-\u0e7f]{16}/
const CJK_EDGE = `[${CJK}\\u3000-\\u303f\\uff00-\\uffef]`
/** These scripts put no blank where a line was broken. */
const BREAK_WITHIN_CJK = new RegExp(`(?<=${CJK_EDGE})\\n(?=${CJK_EDGE})`, 'g')

/** What ends a greeting, the Arabic comma included. */
const GREETING_END = ',:!，：！\\u060c'
/** "Dear Mara," before a sentence. A long run of ideographs after the greeting is a sentence itself. */
const INLINE_GREETING = new RegExp(
  `${GREETING.source}(?:(?![${CJK}]{13})[^。${GREETING_END}]{0,40}[${GREETING_END}]|。)\\s*`,
  'iu'
)
const REST_OF_GREETING = new RegExp(`^[^${GREETING_END}]*[${GREETING_END}]$`)
/** In any language, when more follows. */
const OPENS_LETTER = /[,:，：\u060c]$/
/** Not after the day in "3. Juni", unlike the hour in "at 10.", nor within "fattura n. 12" or "Rossi S.r.l. di Bologna". */
const SENTENCE_END =
  /(?<=[.!?]["'”’)]?)(?<!(?<![\d,.:]|\bat )\d\d?\.)(?!(?<=\b(?:\p{L}{1,3}|at \d\d?)\.)\s+[\p{Ll}\d])\s+|(?<=[。！？])/u
const DEVICE = '(?:iPhone|iPad|iOS|Android|Samsung|Galaxy|Huawei|Xiaomi|smartphone|Windows)'
/** "Sent from my iPhone", "Von meinem iPhone gesendet", "Get Outlook for iOS" */
const PHONE_SIGNATURE = new RegExp(
  `^(?:${inAnyLanguage('sent')} .{0,30}${DEVICE}.{0,20}|.{0,30}${DEVICE}.{0,10} ${inAnyLanguage('sent')}|\\S+ Outlook \\S+ ${DEVICE})$`,
  'i'
)
const BOILERPLATE = /having trouble viewing|unsubscribe/i
const IN_BROWSER = new RegExp(inAnyLanguage('inBrowser'), 'i')
/** "View this email in your browser" is short; a sentence that tells more may speak of browsers. */
const MAX_BROWSER_CHARS = 100

/** The first sentences of the newest message that say something. */
export function leadSentences(text: string): readonly string[] {
  return contentLines(text.slice(0, SCAN_CHARS))
    .join('\n')
    .split(/\n{2,}/)
    .flatMap((paragraph) => paragraph.replace(BREAK_WITHIN_CJK, '').replaceAll('\n', ' ').split(SENTENCE_END))
    .map((sentence) => sentence.trim())
    .filter(isMeaningful)
    .slice(0, MAX_SENTENCES)
    .map((sentence) => shortenText(sentence, MAX_SENTENCE_CHARS))
}

/** The writer's own lines from behind the greeting on. */
function contentLines(text: string): readonly string[] {
  const own = ownLines(text.split('\n').map((line) => line.trim())).filter((line) => !PHONE_SIGNATURE.test(line))
  const first = own.findIndex(says)
  const opensLetter = (index: number) => index === first && own.slice(first + 1).some(says)
  const start = own.findIndex((line, index) => says(line) && !isGreetingLine(line, opensLetter(index)))
  return start === -1
    ? []
    : own.slice(start).map((line, index) => (index === 0 ? line.replace(INLINE_GREETING, '') : line))
}

function says(line: string): boolean {
  return line !== '' && !isBoilerplate(line)
}

function isGreetingLine(line: string, opensLetter: boolean): boolean {
  if (line.length > MAX_GREETING_CHARS) return false
  if (opensLetter && OPENS_LETTER.test(line)) return true
  const rest = line.replace(GREETING, '')
  return rest !== line && (REST_OF_GREETING.test(rest) || !isMeaningful(rest))
}

function isMeaningful(sentence: string): boolean {
  if (isBoilerplate(sentence)) return false
  const words = sentence.split(/\s+/).filter((word) => /[\p{L}\p{N}]/u.test(word))
  const says = words.length >= MIN_WORDS || LONG_THAI.test(sentence)
  return says || (sentence.match(CJK_CHARACTER)?.length ?? 0) >= MIN_CJK_CHARS
}

function isBoilerplate(sentence: string): boolean {
  return BOILERPLATE.test(sentence) || (sentence.length <= MAX_BROWSER_CHARS && IN_BROWSER.test(sentence))
}
