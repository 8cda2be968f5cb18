import { type MailBodies, readMailText } from '../../../shared/mail-text.ts'
import { beforeHalvedSecret } from '../../../shared/secrets/halved-secrets.ts'
import { cutText } from '../../../shared/text.ts'

/** A mail's words, as its reader sees them. */
export function mailText(mail: MailBodies): string {
  return readMailText(mail).text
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
