import { MADE_UP_ID_HOST } from '../../shared/mail-ids.ts'
import type { MessageRow } from './message-row.ts'

/** The inbox's path on every account, whatever its server calls it. */
export const INBOX = 'INBOX'

/** Names one folder of one account wherever the page keeps something for it. */
export function folderKey(accountId: string, folder: string): string {
  return `${accountId}\0${folder}`
}

export function conversationKey({ accountId, threadId }: Pick<MessageRow, 'accountId' | 'threadId'>): string {
  return `${accountId}\0${threadId}`
}

/** The part of a conversation that lies in one folder: what an action on it takes along. */
export function scopeOf(row: Pick<MessageRow, 'accountId' | 'threadId' | 'folder'>): string {
  return `${conversationKey(row)}\0${row.folder}`
}

/**
 * The same for all copies of one message, whatever folders they lie in. A Message-ID alone won't do: scanners give
 * all their mail the same, and a crook can take another's to hide it. Better a message shown twice than never.
 */
export function messageIdentity({
  id,
  accountId,
  messageId,
  gmailMessageId,
  from,
  date
}: Pick<MessageRow, 'id' | 'accountId' | 'messageId' | 'gmailMessageId' | 'from' | 'date'>): string {
  const own = messageId.trim().toLowerCase()
  if (own !== '' && !isMadeUpMessageId(own)) return `id:${own}\0${from.email.toLowerCase()}\0${date}`
  return gmailMessageId === undefined ? id : `${accountId}\0gmail:${gmailMessageId}`
}

type Arrival = Pick<MessageRow, 'accountId' | 'messageId' | 'gmailMessageId' | 'from' | 'date' | 'receivedAt'>

/**
 * Whether two rows are copies of one message, so that what is known of one holds for the other. A sender can repeat
 * all but the time of arrival, which a move keeps. A made-up Message-ID tells as much as another: it is made of
 * the contents.
 */
export function isSameMail(one: Arrival, other: Arrival): boolean {
  if (one.accountId !== other.accountId) return false
  if (one.gmailMessageId !== undefined && other.gmailMessageId !== undefined) {
    return one.gmailMessageId === other.gmailMessageId
  }
  return (
    one.date === other.date &&
    one.messageId.trim().toLowerCase() === other.messageId.trim().toLowerCase() &&
    one.from.email.toLowerCase() === other.from.email.toLowerCase() &&
    arrivedTogether(one.receivedAt, other.receivedAt)
  )
}

/** IMAP tells whole seconds, the Gmail API more. */
function arrivedTogether(one: number | undefined, other: number | undefined): boolean {
  return one === undefined || other === undefined || Math.floor(one / 1000) === Math.floor(other / 1000)
}

/** Whether we made the Message-ID up for a message that came without one. */
export function isMadeUpMessageId(messageId: string): boolean {
  return messageId.trim().toLowerCase().endsWith(`@${MADE_UP_ID_HOST}>`)
}
