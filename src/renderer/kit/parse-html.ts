import { isEndlessMarkup } from './endless-markup.ts'

/**
 * Anyone's HTML as a document that no window shows: nothing in it loads or runs. There is none of markup that would
 * hold up the window while it is read; its words are left to `htmlToText`.
 */
export function parseForeignHtml(html: string): Document | null {
  return isEndlessMarkup(html) ? null : parseOwnHtml(html)
}

/** The same of what the editor wrote. It is never refused, or the user's letter would be empty. */
export function parseOwnHtml(html: string): Document {
  return new DOMParser().parseFromString(html, 'text/html')
}
