// Each prefix ends with a colon, and nothing in it can match the same text in two ways: the time stays
// linear on subjects made of thousands of blanks or prefixes.
const PREFIXES = /^\s*(?:(?:re|fwd?|aw|wg|sv|回复|答复|转发)\s*(?:\[\d+\]\s*)?[:：]\s*)+/i

/** What a subject and its replies have in common. */
export function normalizeSubject(subject: string): string {
  return subject.replace(PREFIXES, '').replace(/\s+/g, ' ').trim().toLowerCase()
}

export function replySubject(subject: string): string {
  return /^\s*re\s*:/i.test(subject) ? subject : `Re: ${subject}`
}

export function forwardSubject(subject: string): string {
  return /^\s*fwd?\s*:/i.test(subject) ? subject : `Fwd: ${subject}`
}
