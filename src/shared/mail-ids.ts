/** The host of Message-IDs that we made up for messages without one. */
export const MADE_UP_ID_HOST = 'pelliwick.invalid'

/** The id of one message in one folder; the same message in two folders has two. */
export function makeMailId(accountId: string, folder: string, uidValidity: number, uid: number): string {
  return `${accountId}:${folder}:${uidValidity}:${uid}`
}

/** The same for a message of the Gmail API. */
export function makeGmailMailId(accountId: string, folder: string, gmailMessageId: string): string {
  return `${accountId}:${folder}:gmail:${gmailMessageId}`
}

/** All Message-IDs in a header value: bracketed ones whole, bare words where the brackets are missing. */
export function splitMessageIds(value: string | readonly string[] | undefined): string[] {
  if (value === undefined) return []
  const entries = typeof value === 'string' ? [value] : value
  return entries.flatMap((entry) => entry.match(/<[^<>\s]*>|[^<>\s,]+/g) ?? [])
}

/** The UID in the id of a message that came over IMAP. */
export function uidOfMailId(id: string): number {
  return Number(id.slice(id.lastIndexOf(':') + 1))
}
