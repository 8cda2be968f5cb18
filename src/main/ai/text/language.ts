/*
 * Guesses a text's language by counting characters and common words. `languageByScript` answers
 * only for Chinese, Japanese and Korean and is undefined otherwise, while `guessLanguage` goes on
 * to stopwords and then to looser counts, and ends at 'en'. Both judge the newest message first,
 * so that a quoted mail in another language doesn't decide.
 */
import type { TargetLanguage } from '../../../bridge/ai.ts'
import { ownLines } from '../../../shared/quote-text.ts'

const SAMPLE_CHARS = 8000
const MIN_CJK_CHARS = 6
const MIN_KANA = 3
const MIN_STOPWORD_HITS = 3
/** How far the best language must be ahead of the next. */
const MIN_LEAD = 1.5

const LANGUAGE_TAGS: Readonly<Record<TargetLanguage, string>> = {
  English: 'en',
  German: 'de',
  French: 'fr',
  Spanish: 'es',
  'Simplified Chinese': 'zh',
  'Traditional Chinese': 'zh-Hant',
  Japanese: 'ja',
  Korean: 'ko'
}

/**
 * Words must be in lower case, as `wordsOf` delivers them, and parted by exactly one blank.
 */
const stopwords = (language: TargetLanguage, ...lines: readonly string[]) => ({
  language,
  words: new Set(lines.join(' ').split(' '))
})

const STOPWORDS = [
  stopwords(
    'English',
    'the and you your is are for that with this have has would we our be of to it at as not from thanks please',
    'can if but or my me all about were been they them there here what which who just very'
  ),
  stopwords(
    'German',
    'der die das und ist nicht ich sie wir mit für auf ein eine einen zu den dem auch von bitte danke sehr wie',
    'aber wenn oder bei dass uns euch dich dir mir mich noch nur schon gerne vielen dank haben hat sind wird',
    'werden kann können würden möchte im zum zur über'
  ),
  stopwords(
    'French',
    'le les et est vous nous pour dans une du qui pas sur avec ce cette merci bonjour votre vos sont être avons',
    'avez mais ou au aux je il elle ils très bien aussi fait peut nos notre'
  ),
  stopwords(
    'Spanish',
    'el los las y por para con una del gracias hola está usted muy pero como más también su sus nuestro nuestra',
    'hemos tiene puede sí lo al este esta estos mi'
  )
]

/**
 * Holds only characters that the two ways of writing Chinese write differently. One that they
 * share would count on both sides.
 */
const TRADITIONAL_ONLY =
  /[這們來時會對說國與發個還愛學車門問見開關樂東區書長體當從點電頁應麼實現錢將為請讓謝經給郵項過]/g
const SIMPLIFIED_ONLY =
  /[这们来时会对说国与发个还爱学车门问见开关乐东区书长体当从点电页应么实现钱将为请让谢经给邮项过]/g
const HANGUL = /[\uac00-\ud7af]/g
const KANA = /[\u3040-\u30ff]/g

/** What a prompt may name: an alphabet is shared by too many languages, and a wrong name is worse than none. */
export function languageByScript(body: string): TargetLanguage | undefined {
  const text = newestMessage(body)
  return cjkLanguage(text, wordsOf(text).length)
}

/** A language tag for any text: by its newest message, or by all its letters where that doesn't tell. */
export function guessLanguage(text: string): string {
  const detected = languageByScript(text) ?? latinLanguage(wordsOf(newestMessage(text)))
  if (detected) return LANGUAGE_TAGS[detected]
  const ideographs = count(text, /[\u3400-\u9fff\uf900-\ufaff]/g)
  const kana = count(text, KANA)
  const hangul = count(text, HANGUL)
  const latinWords = count(text, /[A-Za-z\u00c0-\u024f]+/g)
  if (hangul > latinWords && hangul >= ideographs) return 'ko'
  // Japanese mixes kana with ideographs. With ten ideographs, two kana make it 'ja' (2 * 5 >= 10),
  // one leaves it 'zh'.
  if (ideographs + kana > latinWords) return kana * 5 >= ideographs ? 'ja' : 'zh'
  return 'en'
}

function newestMessage(body: string): string {
  const sample = body.slice(0, SAMPLE_CHARS)
  const own = ownLines(sample.split('\n').map((line) => line.trim()))
  // A mail that is nothing but a quote has no lines of its own, so the sample is judged whole.
  return own.join('\n').trim() || sample
}

function wordsOf(text: string): readonly string[] {
  return text.toLowerCase().match(/[a-zß-öø-ÿ]+/g) ?? []
}

function cjkLanguage(text: string, latinWords: number): TargetLanguage | undefined {
  // Characters are weighed against Latin words, not letters: six characters win beside five words
  // but not beside six.
  const prevails = (characters: number) => characters >= MIN_CJK_CHARS && characters > latinWords
  if (prevails(count(text, HANGUL))) return 'Korean'
  const kana = count(text, KANA)
  if (!prevails(kana + count(text, /[\u4e00-\u9fff]/g))) return undefined
  // Comes before the Chinese check, since Japanese text may hold far more ideographs than kana.
  if (kana >= MIN_KANA) return 'Japanese'
  return count(text, TRADITIONAL_ONLY) > count(text, SIMPLIFIED_ONLY) ? 'Traditional Chinese' : 'Simplified Chinese'
}

function latinLanguage(words: readonly string[]): TargetLanguage | undefined {
  const [best, next] = STOPWORDS.map(({ language, words: known }) => ({
    language,
    hits: words.filter((word) => known.has(word)).length
  })).sort((a, b) => b.hits - a.hits)
  // With 4 hits for the next language, the best needs max(3, 6) = 6. At 5 the lead is too small
  // and nothing is answered.
  return best && best.hits >= Math.max(MIN_STOPWORD_HITS, (next?.hits ?? 0) * MIN_LEAD) ? best.language : undefined
}

/**
 * The pattern needs its `g` flag: without it, `match` gives the first hit alone.
 */
function count(text: string, pattern: RegExp): number {
  return text.match(pattern)?.length ?? 0
}
