import { htmlToText } from '../../shared/html-to-text.ts'
import type { MailMessage } from '../../shared/mail-message.ts'
import { escapeHtml } from '../kit/html-text.ts'
import { formatAddress } from '../kit/people.ts'
import type { ComposeMode, QuotedMessage } from './compose-draft.ts'

export function quotedMessage(mail: Pick<MailMessage, 'from' | 'date' | 'subject' | 'text' | 'html'>): QuotedMessage {
  return {
    from: mail.from,
    date: mail.date,
    subject: mail.subject,
    text: mail.text?.trim() ? mail.text : htmlToText(mail.html ?? '')
  }
}

/** What follows the body in the HTML part of the message. */
export function quoteHtml(quoted: QuotedMessage | undefined, mode: ComposeMode): string {
  if (!quoted) return ''
  const header = mode === 'forward' ? forwardHeader(quoted) : [attribution(quoted)]
  const body = withBreaks(escapeHtml(quoted.text))
  return `<br><div>${header.map(escapeHtml).join('<br>')}</div><blockquote style="${QUOTE_STYLE}">${body}</blockquote>`
}

const QUOTE_STYLE = 'margin:0 0 0 .8ex;border-left:1px solid #ccc;padding-left:1ex'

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
