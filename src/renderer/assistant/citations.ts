/** References in square brackets, as in "[m1]" or "[m1, m2]". */
export const CITATION = /\[m\d{1,4}(?:\s*,\s*m\d{1,4})*\]/g

/** French has a blank of its own before these marks, which stays. */
const BEFORE_MARK = new RegExp(`[ \\t]?${CITATION.source}(?=[;:!?])`, 'g')

const REF_PATTERN = /^m\d{1,4}$/

/** Whether it has the form of the name that a chat gives a mail. */
export function isRef(value: unknown): value is string {
  return typeof value === 'string' && REF_PATTERN.test(value)
}

/** The text for those who can't click on it, without the gaps that its citations leave. */
export function stripCitations(text: string): string {
  return text
    .replace(BEFORE_MARK, '')
    .replace(CITATION, '')
    .replace(/[ \t]{2,}/g, ' ')
    .replace(/[ \t](?=[.,)])/g, '')
    .trim()
}
