import type { MailNotification } from '../../bridge/system.ts'
import type { MailAddress } from '../../shared/email-address.ts'
import { emailKey } from '../../shared/email-address.ts'
import { shownSubject } from '../../shared/shown-subject.ts'
import { shortenText } from '../../shared/text.ts'
import { displayName } from '../kit/people.ts'
import { isSnoozed } from '../mailbox/snoozed.ts'
import { INBOX } from '../store/mail-identity.ts'
import type { MessageRow } from '../store/message-row.ts'
import type { SyncState } from '../store/sync-state.ts'

const MAX_SINGLE_NOTIFICATIONS = 3
const MAX_TITLE_CHARS = 80
const MAX_BODY_CHARS = 180
/** Senders that the last notice names. */
const SUMMARY_NAMES = 3

export interface NoticeContext {
  readonly enabled: boolean
  /** The window has the focus, so the user sees the mail arrive. */
  readonly focused: boolean
  /** The user's own addresses, in lower case. */
  readonly selfEmails: readonly string[]
  readonly now: number
}

/** A first copy of an inbox, or one after it was numbered anew, brings mail that is no news to the user. */
export function arrivedSinceLastSync(before: SyncState | undefined, after: SyncState | undefined): boolean {
  return before !== undefined && before.uidValidity === after?.uidValidity
}

/** What to tell of the mail that a sync brought: a notice each for the newest, one for all the others. */
export function newMailNotifications(
  rows: readonly MessageRow[],
  { enabled, focused, selfEmails, now }: NoticeContext
): MailNotification[] {
  if (!enabled || focused) return []
  const unread = rows
    .filter(({ folder, flags }) => folder === INBOX && !flags.seen)
    .filter(({ from }) => !selfEmails.includes(emailKey(from.email)))
    .filter((mail) => !isSnoozed(mail, now))
    .sort((a, b) => b.date - a.date)
  // One mail to several of the user's addresses is one piece of news.
  const worthTelling = [...Map.groupBy(unread, letterKey).values()].flatMap((copies) => copies.slice(0, 1))
  const others = worthTelling.slice(MAX_SINGLE_NOTIFICATIONS)
  return [
    ...worthTelling.slice(0, MAX_SINGLE_NOTIFICATIONS).map(notice),
    ...(others.length > 0 ? [summaryNotice(others)] : [])
  ]
}

function letterKey({ messageId, from, date }: MessageRow): string {
  return `${messageId}\n${emailKey(from.email)}\n${date}`
}

function notice({ id, from, subject, snippet }: MessageRow): MailNotification {
  const lines = [shownSubject(subject), snippet.replace(/\s+/g, ' ').trim()]
  return {
    title: shortenText(senderName(from), MAX_TITLE_CHARS),
    body: shortenText(lines.filter((line) => line !== '').join('\n'), MAX_BODY_CHARS),
    mailId: id
  }
}

function summaryNotice(rows: readonly MessageRow[]): MailNotification {
  const title = `${rows.length} more new ${rows.length === 1 ? 'message' : 'messages'}`
  const names = [...new Set(rows.map(({ from }) => senderName(from)))]
  return { title, body: shortenText(`From ${sendersLine(names)}`, MAX_BODY_CHARS) }
}

function sendersLine(names: readonly string[]): string {
  const more = names.length - SUMMARY_NAMES
  if (more > 0) {
    return `${names.slice(0, SUMMARY_NAMES).join(', ')} and ${more} ${more === 1 ? 'other' : 'others'}`
  }
  const last = names.at(-1) ?? ''
  return names.length > 1 ? `${names.slice(0, -1).join(', ')} and ${last}` : last
}

/** A notice without a title is refused, and the others of its run would be lost with it. */
function senderName(from: MailAddress): string {
  return displayName(from).trim() || 'Unknown sender'
}
