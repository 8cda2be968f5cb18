import { isHtmlSource } from '../../shared/html-to-text.ts'
import type { CalendarInvite, MailMessage } from '../../shared/mail-message.ts'
import { formatEventRange } from '../kit/formats.ts'
import { escapeHtml } from '../kit/html-text.ts'
import { formatAddress } from '../kit/people.ts'
import type { ComposeMode, QuotedMessage } from './compose-draft.ts'
import { textOfHtml } from './text-of-html.ts'

type QuotableMail = Pick<MailMessage, 'from' | 'date' | 'subject' | 'text' | 'html' | 'calendar'>

export function quotedMessage(mail: QuotableMail): QuotedMessage {
  const { from, date, subject, calendar } = mail
  const parts = [calendar ? timeAndPlace(calendar) : '', wordsOf(mail)]
  return { from, date, subject, text: parts.filter((part) => part !== '').join('\n\n') }
}

/** What the user has read. Beside HTML, the text part may say something else, or only that it isn't the mail. */
function wordsOf({ html, text = '' }: QuotableMail): string {
  if (html?.trim()) return textOfHtml(html)
  return isHtmlSource(text) ? textOfHtml(text) : text.trimEnd()
}

function timeAndPlace({ start, end, allDay, location }: CalendarInvite): string {
  return `When: ${formatEventRange(start, end, allDay)}${location ? `\nWhere: ${location}` : ''}`
}

/** What follows the body in the HTML part of the message. */
export function quoteHtml(quoted: QuotedMessage | undefined, mode: ComposeMode): string {
  if (!quoted) return ''
  const header = mode === 'forward' ? forwardHeader(quoted) : [attribution(quoted)]
  const body = withBreaks(escapeHtml(quoted.text))
  return `<br><div>${header.map(escapeHtml).join('<br>')}</div><blockquote dir="auto" style="${QUOTE_STYLE}">${body}</blockquote>`
}

/**
 * Columns of spaces stay columns, and each line runs the way of its own script. Long addresses break: phones shrink a
 * letter until its widest line fits.
 */
const QUOTE_STYLE =
  'margin:0 0 0 .8ex;border-left:1px solid #ccc;padding-left:1ex;white-space:pre-wrap;word-wrap:break-word;unicode-bidi:plaintext'

/** The same for the plain-text part, which has one form for every mode. */
export function quoteText(quoted: QuotedMessage | undefined): string {
  if (!quoted) return ''
  const lines = quoted.text.split(LINE_END).map((line) => `> ${line}`)
  return `\n\n${attribution(quoted)}\n${lines.join('\n')}`
}

const LINE_END = /\r\n|\r|\n/

function attribution({ from, date }: QuotedMessage): string {
  return `On ${formatDate(date)}, ${formatAddress(from)} wrote:`
}

function forwardHeader({ from, date, subject }: QuotedMessage): readonly string[] {
  return [
    '---------- Forwarded message ----------',
    `From: ${formatAddress(from)}`,
    `Date: ${formatDate(date)}`,
    `Subject: ${subject}`
  ]
}

function formatDate(date: number): string {
  return new Date(date).toLocaleString()
}

function withBreaks(html: string): string {
  return html.split(LINE_END).join('<br>')
}
