import type { GmailLabelUpdate } from '../../../bridge/mail.ts'
import type { MailFlags } from '../../../shared/mail-message.ts'
import type { GmailMessage } from './api-schemas.ts'

export function flagsFromLabels(labelIds: readonly string[]): MailFlags {
  return { seen: !labelIds.includes('UNREAD'), flagged: labelIds.includes('STARRED'), answered: false }
}

/** When Google received the message, where it says so. */
export function receiptTime({ internalDate }: Pick<GmailMessage, 'internalDate'>): number | undefined {
  const time = internalDate === undefined || internalDate.trim() === '' ? Number.NaN : Number(internalDate)
  return Number.isNaN(new Date(time).getTime()) ? undefined : time
}

/** The labels of a message that the page may already hold. */
export function labelUpdate(message: GmailMessage): GmailLabelUpdate {
  const receivedAt = receiptTime(message)
  return {
    gmailMessageId: message.id,
    gmailLabelIds: message.labelIds,
    flags: flagsFromLabels(message.labelIds),
    ...(receivedAt !== undefined && { receivedAt })
  }
}
