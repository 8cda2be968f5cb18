/** The text's first `length` code units, or one fewer where the cut would halve a character. */
export function cutText(text: string, length: number): string {
  if (text.length <= length) return text
  const last = text.charCodeAt(length - 1)
  const halved = last >= 0xd800 && last <= 0xdbff
  return text.slice(0, halved ? length - 1 : length)
}

/** The text, or as much of it as fits before an ellipsis. Never longer than `length`. */
export function shortenText(text: string, length: number): string {
  return text.length <= length ? text : `${cutText(text, length - 1).trimEnd()}…`
}

/** How models write bold words, also where they are told to write plain text. */
export const BOLD_WORDS = /\*\*([^*\n]+)\*\*/g

/** The text on one line, with single blanks between its words. */
export function squashWhitespace(text: string): string {
  return text.replace(/\s+/g, ' ').trim()
}

/** They turn round what stands behind them, such as the address behind a name. */
const DIRECTION_OVERRIDES = /[\u202a-\u202e\u2066-\u2069]/g

/** A name or title that reads in the order in which it is written. */
export function withoutDirectionOverrides(text: string): string {
  return text.replace(DIRECTION_OVERRIDES, '')
}

/** The two joiners stay: Persian words and many emoji are written with them. */
const INVISIBLE = /(?![\t-\r\u200c\u200d])[\p{Default_Ignorable_Code_Point}\p{Cc}]/gu
/** The empty Braille cell is no white space by name, but looks like it. */
const BLANKS = /[\s\u2800]+/g

/** One line without characters that can't be seen, and with one blank for all white space in a row. */
export function visibleText(text: string): string {
  return text.replace(INVISIBLE, '').replace(BLANKS, ' ')
}

/** How many characters at the end of a streaming text may yet become the tag. */
export function partialTagLength(text: string, tag: string): number {
  let length = tag.length - 1
  while (length > 0 && !text.endsWith(tag.slice(0, length))) length--
  return length
}
