import type { BulkMarks, MailCategory } from './categorize.ts'
import type { MailAddress } from './email-address.ts'

export interface MailFlags {
  readonly seen: boolean
  readonly flagged: boolean
  readonly answered: boolean
}

export interface AttachmentMeta {
  /** The same for the same message source, so that the part is found again when it is wanted. */
  readonly id: string
  readonly filename: string
  readonly contentType: string
  readonly size: number
  readonly cid?: string
  readonly inline: boolean
}

export type InviteStatus = 'needs-action' | 'accepted' | 'tentative' | 'declined'

export interface CalendarInvite {
  readonly uid: string
  readonly title: string
  readonly start: number
  readonly end: number
  readonly allDay: boolean
  readonly location?: string
  readonly description?: string
  readonly organizer?: MailAddress
  readonly meetingUrl?: string
  readonly method: string
  readonly sequence: number
  readonly status: InviteStatus
  /** Which occurrence of a series this is about: `20250301`, or its time in UTC, `20250301T090000Z`. */
  readonly recurrenceId?: string
}

/** One message in one folder. Optional fields are absent, never empty, when they have no value. */
export interface MailMessage {
  readonly id: string
  readonly accountId: string
  readonly folder: string
  /** 0 on Gmail API messages, as is `uidValidity`. */
  readonly uid: number
  readonly uidValidity: number
  readonly messageId: string
  readonly threadId: string
  readonly inReplyTo?: string
  readonly references: readonly string[]
  readonly subject: string
  readonly from: MailAddress
  readonly to: readonly MailAddress[]
  readonly cc: readonly MailAddress[]
  readonly replyTo: readonly MailAddress[]
  readonly date: number
  readonly receivedAt?: number
  readonly snippet: string
  readonly html?: string
  readonly text?: string
  readonly flags: MailFlags
  readonly category: MailCategory
  readonly labels: readonly string[]
  readonly attachments: readonly AttachmentMeta[]
  readonly calendar?: CalendarInvite
  readonly hasListUnsubscribe: boolean
  readonly bulk?: BulkMarks
  readonly gmailMessageId?: string
  readonly gmailThreadId?: string
  readonly gmailLabelIds?: readonly string[]
}

export type SpecialUse = 'inbox' | 'sent' | 'drafts' | 'archive' | 'trash' | 'junk' | 'flagged' | 'all'

export interface MailFolder {
  readonly path: string
  readonly name: string
  readonly delimiter: string
  readonly specialUse?: SpecialUse
}
