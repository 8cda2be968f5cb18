import { htmlToText, isHtmlSource } from '../../../shared/html-to-text.ts'
import { beforeHalvedSecret } from '../../../shared/secrets/halved-secrets.ts'
import { cutText } from '../../../shared/text.ts'
import type { MessageBody } from '../../store/message-row.ts'

/** A mail's words without markup. Some senders put their HTML into the plain part. */
export function mailText({ text = '', html }: Omit<MessageBody, 'id'>): string {
  const plain = text.trim()
  return plain !== '' && !isHtmlSource(plain) ? plain : htmlToText(html || text).trim()
}

/** The text, or its beginning with a line that tells a model so. */
export function capText(text: string, max: number): string {
  return text.length <= max ? text : `${cutBeforeSecret(text, max).trimEnd()}\n[truncated]`
}

/** Cuts earlier where the cut would halve a secret, which nobody could then find and hide. */
export function cutBeforeSecret(text: string, max: number): string {
  if (text.length <= max) return text
  const kept = cutText(text, max)
  return beforeHalvedSecret(kept, text.slice(kept.length))
}
