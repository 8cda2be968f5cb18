import { attributionStart } from '../../../shared/quote-text.ts'
import { ENDS_ADDRESS } from '../../../shared/web-links.ts'
import { escapeHtml } from '../../kit/html-text.ts'
import { linkTitle } from '../../kit/link-title.ts'
import { hasEndlessWord } from './endless-words.ts'
import { toggleMarkup, UI_ATTR, type UiMark } from './quote-toggle.ts'

/** Punctuation after an address ends the sentence, not the address. */
const WEB_ADDRESS = new RegExp(`\\bhttps?://[^\\s<>"'${ENDS_ADDRESS}]+[^\\s<>"'.,;:!?)\\]${ENDS_ADDRESS}]`, 'gi')

/** Finding the direction of each line takes the browser the square of its length: 15 seconds for two megabytes. */
const MAX_LINE_CHARS = 20_000

export interface PlainTextOptions {
  readonly expanded: boolean
  /** Turns plain text into safe HTML. */
  readonly render: (text: string) => string
}

/** A plain-text body as HTML, with the quote at its end folded. */
export function plainTextWithFold(text: string, { expanded, render }: PlainTextOptions): string {
  const lines = text.replace(/\r\n?/g, '\n').split('\n')
  const look = lookOf(lines)
  const start = plainQuoteStart(lines)
  const own = lines.slice(0, Math.max(0, start)).join('\n').trimEnd()
  if (own === '') return `<pre class="${look}">${render(lines.join('\n'))}</pre>`
  const quote = render(lines.slice(start).join('\n').trimEnd())
  const mark: UiMark = 'quote'
  return [
    `<pre class="${look}">${render(own)}</pre>`,
    toggleMarkup(expanded),
    `<pre class="${look}" ${UI_ATTR}="${mark}"${expanded ? '' : ' hidden'}>${quote}</pre>`
  ].join('')
}

/** The classes that leave out what would take the browser too long. */
function lookOf(lines: readonly string[]): string {
  const endless = lines.some(({ length }) => length > MAX_LINE_CHARS)
  const unbroken = lines.some(hasEndlessWord)
  return `plain${endless ? ' endless' : ''}${unbroken ? ' unbroken' : ''}`
}

/** The line where a quote begins that reaches to the end of the mail, or -1. */
function plainQuoteStart(lines: readonly string[]): number {
  const last = lines.findLastIndex((line) => !isBlank(line))
  const beforeQuote = lines.findLastIndex((line, index) => index <= last && !/^\s*>/.test(line))
  if (beforeQuote === last) return -1
  return attributionStart(
    lines,
    lines.findLastIndex((line, index) => index <= beforeQuote && !isBlank(line))
  )
}

/** Plain text as HTML whose web addresses can be clicked. */
export function linkifyText(text: string): string {
  const parts: string[] = []
  let position = 0
  for (const { 0: address, index } of text.matchAll(WEB_ADDRESS)) {
    const escaped = escapeHtml(address)
    const title = escapeHtml(linkTitle(address))
    parts.push(escapeHtml(text.slice(position, index)), `<a href="${escaped}" title="${title}">${escaped}</a>`)
    position = index + address.length
  }
  return [...parts, escapeHtml(text.slice(position))].join('')
}

function isBlank(line: string): boolean {
  return line.trim() === ''
}
