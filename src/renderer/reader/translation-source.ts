import { MAX_TRANSLATE_CHUNK_CHARS } from '../../shared/ai-limits.ts'
import { type MailBodies, type MailText, readMailText } from '../../shared/mail-text.ts'
import { cutText } from '../../shared/text.ts'

/** Short enough that the first paragraphs show soon. */
const TRANSLATE_CHUNK_CHARS = Math.min(3000, MAX_TRANSLATE_CHUNK_CHARS)
const MAX_TRANSLATE_CHARS = 30_000

/** Where a paragraph may be broken, the best places first. */
const BREAKS: readonly RegExp[] = [/[.!?](?=\s|$)|[。！？]/g, /\n/g, /\s/g]

/** The readable text of a mail, up to a length that is worth translating. */
export function translationSource(mail: MailBodies): MailText {
  const { text, truncated } = readMailText(mail)
  if (text.length <= MAX_TRANSLATE_CHARS) return { text, truncated }
  const paragraph = text.lastIndexOf('\n\n', MAX_TRANSLATE_CHARS)
  const end = paragraph > MAX_TRANSLATE_CHARS / 2 ? paragraph : MAX_TRANSLATE_CHARS
  return { text: cutText(text, end).trim(), truncated: true }
}

/** The text in pieces that end where a paragraph or at least a sentence does. */
export function splitForTranslation(text: string, max = TRANSLATE_CHUNK_CHARS): readonly string[] {
  const chunks: string[] = []
  for (const piece of text.split(/\n{2,}/).flatMap((paragraph) => splitParagraph(paragraph.trim(), max))) {
    const joined = `${chunks.at(-1)}\n\n${piece}`
    if (chunks.length > 0 && joined.length <= max) chunks[chunks.length - 1] = joined
    else chunks.push(piece)
  }
  return chunks
}

function splitParagraph(paragraph: string, max: number): readonly string[] {
  const pieces: string[] = []
  let rest = paragraph
  while (rest.length > max) {
    const piece = cutText(rest, breakPoint(rest.slice(0, max + 1), max))
    pieces.push(piece.trim())
    rest = rest.slice(piece.length).trim()
  }
  return [...pieces, rest].filter((piece) => piece !== '')
}

function breakPoint(window: string, max: number): number {
  for (const pattern of BREAKS) {
    const ends = Array.from(window.matchAll(pattern), ({ 0: match, index }) => index + match.length)
    const end = ends.findLast((each) => each <= max) ?? 0
    if (end > max / 4) return end
  }
  return max
}
