import { INBOX } from '../store/mail-identity.ts'
import type { MessageRow } from '../store/message-row.ts'

export function isSnoozed({ snoozeUntil }: Pick<MessageRow, 'snoozeUntil'>, now: number): boolean {
  return snoozeUntil !== undefined && snoozeUntil > now
}

/** Snoozed mail lies in the inbox, too, but doesn't show there. */
export function isInInboxNow(row: Pick<MessageRow, 'folder' | 'snoozeUntil'>, now: number): boolean {
  return row.folder === INBOX && !isSnoozed(row, now)
}
