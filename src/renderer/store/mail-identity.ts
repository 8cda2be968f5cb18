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

/** Whether we made the Message-ID up for a message that came without one. */
export function isMadeUpMessageId(messageId: string): boolean {
  return messageId.trim().toLowerCase().endsWith(`@${MADE_UP_ID_HOST}>`)
}
