import { shortenText } from '../../../shared/text.ts'

const SCAN_CHARS = 20_000
const MAX_SENTENCES = 2
const MAX_SENTENCE_CHARS = 200
const MIN_WORDS = 3
const MIN_CJK_CHARS = 6
const MAX_GREETING_CHARS = 60

const CJK = '\\u3040-\\u30ff\\u3400-\\u9fff\\uac00-\\ud7af'
const CJK_CHARACTER = new RegExp(`[${CJK}]`, 'g')
const CJK_EDGE = `[${CJK}\\u3000-\\u303f\\uff00-\\uffef]`
/** These scripts put no blank where a line was broken. */
const BREAK_WITHIN_CJK = new RegExp(`(?<=${CJK_EDGE})\\n(?=${CJK_EDGE})`, 'g')

const REPLY_BOUNDARY = /^(?:on\s.{5,200}\swrote:|-{2,}\s*(?:original|forwarded) message\s*-{2,}|--)$/i
const GREETING_START =
  /^(?:(?:hi|hello|hey|dear|greetings|good (?:morning|afternoon|evening)|to whom it may concern)\b|您好|你好|嗨|亲爱的|尊敬的|各位)/i
const INLINE_GREETING =
  /^(?:(?:hi|hello|hey|dear|greetings)\b[^,!:，！：]{0,40}|(?:您好|你好|嗨|亲爱的|尊敬的)[^,!:，！：]{0,12})[,!:，！：]\s*/i
const SENTENCE_END = /(?<=[.!?]["'”’)]?)\s+|(?<=[。！？])/
const BOILERPLATE = /view (?:this|it)(?: email)? in(?: your| a)? browser|having trouble viewing|unsubscribe/i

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

/** The lines without greeting, quotes, signature and history. */
function contentLines(text: string): readonly string[] {
  const all = text.split('\n').map((line) => line.trim())
  const end = all.findIndex((line) => REPLY_BOUNDARY.test(line))
  const own = (end === -1 ? all : all.slice(0, end)).filter((line) => !line.startsWith('>'))
  const start = own.findIndex((line) => line !== '' && !isGreetingLine(line))
  return start === -1
    ? []
    : own.slice(start).map((line, index) => (index === 0 ? line.replace(INLINE_GREETING, '') : line))
}

function isGreetingLine(line: string): boolean {
  if (line.length > MAX_GREETING_CHARS || !GREETING_START.test(line)) return false
  return /[,:!，：！]$/.test(line) || line.split(/\s+/).length <= MIN_WORDS
}

function isMeaningful(sentence: string): boolean {
  if (BOILERPLATE.test(sentence)) return false
  const words = sentence.split(/\s+/).filter((word) => /[\p{L}\p{N}]/u.test(word))
  return words.length >= MIN_WORDS || (sentence.match(CJK_CHARACTER)?.length ?? 0) >= MIN_CJK_CHARS
}
