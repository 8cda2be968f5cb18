/*
 * Reduces subjects to a key for comparison and puts reply or forward prefixes before them.
 */
import { withoutPrefixes } from '../../shared/mail-words.ts'

/** What a subject and its replies have in common. */
export function normalizeSubject(subject: string): string {
  return withoutPrefixes(subject).replace(/\s+/g, ' ').trim().toLowerCase()
}

export function replySubject(subject: string): string {
  return /^\s*re\s*:/i.test(subject) ? subject : `Re: ${subject}`
}

export function forwardSubject(subject: string): string {
  // The d is optional, so "FW:" counts as well.
  return /^\s*fwd?\s*:/i.test(subject) ? subject : `Fwd: ${subject}`
}
