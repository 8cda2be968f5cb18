import type { Arrival } from '../../mail/imap/arrivals.ts'

const REQUEST_HEADER = /^x-pelliwick-request[ \t]*:(.*)$/im
/** For servers that drop headers which they don't know. */
const REQUEST_LINE = /^(?:Request|请求编号)\s*[:：]\s*(\S+)$/
const SIX_DIGITS = /(?<!\d)\d{6}(?!\d)/

/**
 * The sign-in code in a mail, if the mail answers this very request. Somebody else may have asked for a code for
 * the same address just now.
 */
export function codeIn({ subject, headers, text = '' }: Arrival, reference: string): string | null {
  const header = REQUEST_HEADER.exec(headers.replace(/\r?\n[ \t]+/g, ' '))?.[1]
  const meant =
    header === undefined
      ? text.split('\n').some((line) => REQUEST_LINE.exec(line.trim())?.[1] === reference)
      : header.trim().toLowerCase() === reference
  return (meant && SIX_DIGITS.exec(subject)?.[0]) || null
}
