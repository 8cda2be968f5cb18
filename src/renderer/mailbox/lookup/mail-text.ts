import { htmlToText, isHtmlSource } from '../../../shared/html-to-text.ts'
import { cutText } from '../../../shared/text.ts'
import type { MessageBody } from '../../store/message-row.ts'

/** A mail's words without markup. Some senders put their HTML into the plain part. */
export function mailText({ text = '', html }: Omit<MessageBody, 'id'>): string {
  const plain = text.trim()
  return plain !== '' && !isHtmlSource(plain) ? plain : htmlToText(html || text).trim()
}

/** The text, or its beginning with a line that tells a model so. */
export function capText(text: string, max: number): string {
  return text.length <= max ? text : `${cutText(text, max).trimEnd()}\n[truncated]`
}
