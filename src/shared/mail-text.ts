import { htmlToText, isHtmlSource, normalizeWhitespace } from './html-to-text.ts'
import { cutText } from './text.ts'
import { withinBudget, withoutHiddenElements } from './visible-html.ts'
import { withoutPictureData } from './web-links.ts'

const MAX_TEXT_CHARS = 200_000
const MAX_HTML_CHARS = 400_000

export interface MailBodies {
  readonly text?: string | undefined
  readonly html?: string | undefined
}

export interface MailText {
  readonly text: string
  /** Whether anything of the mail was left out. */
  readonly truncated: boolean
}

/**
 * A mail's words as its reader sees them. Its text part marks quotes and holds the links' addresses, but counts only
 * while it says what the HTML shows: a sender may write another letter there, for programs alone.
 */
export function readMailText({ text = '', html = '' }: MailBodies): MailText {
  if (isHtmlSource(text)) return textOfHtml(html || text)
  const read = cutText(text, MAX_TEXT_CHARS)
  const plain = normalizeWhitespace(read.replace(PICTURE_MARK, ''))
  const part = { text: plain, truncated: read.length < text.length }
  if (!/\S/.test(html)) return part
  const shown = textOfHtml(html)
  // Without words of its own, and without a picture that could hold some, the HTML says nothing else.
  const isSame = shown.text === '' ? !/<img\b/i.test(html) : saysTheSame(plain, shown.text)
  return plain !== '' && isSame ? part : shown
}

function textOfHtml(html: string): MailText {
  const markup = withoutPictureData(html)
  const read = withinBudget(cutText(markup, MAX_HTML_CHARS))
  return { text: htmlToText(withoutHiddenElements(read)), truncated: read.length < markup.length }
}

/** What some programs write in place of a picture. */
const PICTURE_MARK = /\[(?:image|cid):[^[\]]*\]/gi
/** The text has the addresses of links, of which the HTML shows only the words. */
const ADDRESS = /(?:https?:\/\/|mailto:|tel:)[^\s<>"'[\]]+|(?<![\w.%+-])[\w.%+-]+@[\w.-]+/gi
const LIST_NUMBER = /^[ >]*\d{1,3}[.)]\s/gm

/** Letters of the HTML that the text may lack: those of a button, but not of a sentence. */
const MAX_MISSING_CHARS = 40
/** Lines, and no more of one at once: a search for that could take hostile text the product of both lengths. */
const PIECES = /.{1,100}/gu

/** Whether all lines of the text stand in what is shown, in their order, and next to nothing is left over. */
function saysTheSame(text: string, shown: string): boolean {
  const letters = lettersOf(shown).replaceAll('\n', '')
  let position = 0
  let found = 0
  for (const [piece] of lettersOf(text.replace(LIST_NUMBER, '')).matchAll(PIECES)) {
    const start = letters.indexOf(piece, position)
    if (start === -1) return false
    position = start + piece.length
    found += piece.length
  }
  return letters.length - found <= MAX_MISSING_CHARS
}

/** Letters and digits alone, line by line. */
function lettersOf(text: string): string {
  return text
    .replace(ADDRESS, ' ')
    .toLowerCase()
    .replace(/[^\p{L}\p{N}\n]+/gu, '')
}
