import type { MailAddress } from '../shared/email-address.ts'
import type { LabelChange } from '../shared/gmail-labels.ts'
import type { CalendarInvite, MailFlags, MailFolder, MailMessage } from '../shared/mail-message.ts'
import type { UidSet } from '../shared/uid-set.ts'

export interface SyncRequest {
  readonly accountId: string
  readonly folder: string
  readonly uidValidity?: number
  /** The highest UID that the page holds; absent or 0 before its first copy. */
  readonly sinceUid?: number
  readonly limit?: number
  /** Cached messages whose flags the page wants read again. */
  readonly reconcileUids?: readonly number[]
  /** Messages that didn't come when they were first asked for, by UID or Gmail id. */
  readonly missedIds?: readonly string[]
  readonly gmailHistoryId?: string
  /** Those that the minute's quota has no room for stay unanswered. */
  readonly reconcileGmailMessageIds?: readonly string[]
  /** The page holds mail of the folder but has given up its cursor: it is answered as after a lost history. */
  readonly gmailRelist?: true
  /** On the first sync of an inbox: unread mail from before this time is marked read on the server. */
  readonly markReadBefore?: number
}

export interface FlagUpdate {
  readonly uid: number
  /** Absent when the server has the message and is silent on its flags. */
  readonly flags?: MailFlags
}

/** A message that was asked for and didn't come. */
export interface MissedMessage {
  /** Its UID, or its Gmail id. */
  readonly id: string
  readonly reason: MissedReason
}

/** `withheld`: the server can't hand it out now. `unusable`: it never will be of use here. `gone`: it left the folder. */
export type MissedReason = 'withheld' | 'unusable' | 'gone'

/** The labels that a Gmail message has now; the page files its copies anew by them. */
export interface GmailLabelUpdate {
  readonly gmailMessageId: string
  readonly gmailLabelIds: readonly string[]
  readonly flags: MailFlags
  readonly receivedAt?: number
}

/** The labels that came and went since the cursor; of each label, what happened to it last. */
export interface GmailLabelChange extends Required<LabelChange> {
  readonly gmailMessageId: string
}

/** All messages of a folder by their Gmail ids, for a page that can't know what it has missed. */
export interface GmailListing {
  readonly ids: readonly string[]
  /** For each label that the page goes by, those of them that have it. */
  readonly labelled: readonly { readonly labelId: string; readonly ids: readonly string[] }[]
}

export interface SyncResult {
  readonly accountId: string
  readonly folder: string
  readonly uidValidity: number
  readonly highestUid: number
  /** The folder was numbered anew: the page's copy of it is void. */
  readonly reset: boolean
  readonly messages: readonly MailMessage[]
  readonly missed?: readonly MissedMessage[]
  /** Mail is left that the server hands out later, or Gmail's quota has no room for; in so many milliseconds. */
  readonly resumeInMs?: number
  readonly flagUpdates: readonly FlagUpdate[]
  readonly vanishedUids: readonly number[]
  /** Every message that the folder has, where the server has listed them all. */
  readonly presentUids?: UidSet
  readonly reconciledFlags?: {
    readonly requestedUids: readonly number[]
    readonly updates: readonly FlagUpdate[]
  }
  readonly gmailHistoryId?: string
  readonly gmailHasMoreChanges?: boolean
  readonly gmailListing?: GmailListing
  readonly gmailLabelChanges?: readonly GmailLabelChange[]
  /** Read after the listing and the changes, so they hold over both. */
  readonly gmailLabelUpdates?: readonly GmailLabelUpdate[]
  readonly gmailDeletedMessageIds?: readonly string[]
  /** Its presence, even empty, says that a fresh listing began. */
  readonly gmailPageToken?: string
}

export interface MailDateRange {
  readonly since?: number
  readonly before?: number
}

export interface FetchOlderRequest {
  readonly accountId: string
  readonly folder: string
  readonly uidValidity: number
  readonly beforeUid: number
  readonly gmailPageToken?: string
  readonly limit?: number
  readonly dateRange?: MailDateRange
  /** Nobody waits for this page: nothing is read ahead of it, and with Gmail it gives way to all else. */
  readonly idle?: true
}

export interface FetchOlderResult {
  readonly accountId: string
  readonly folder: string
  readonly uidValidity: number
  readonly oldestUid: number
  readonly messages: readonly MailMessage[]
  readonly missed?: readonly MissedMessage[]
  readonly exhausted: boolean
  readonly reset: boolean
  readonly gmailPageToken?: string
  /** Nothing was read, as an idle request came at a busy time; the walk stands where it stood. */
  readonly postponed?: true
}

/** Names one message on its server. */
export interface MessageReference {
  readonly accountId: string
  readonly folder: string
  readonly uid: number
  readonly uidValidity: number
  readonly gmailMessageId?: string
}

export interface AttachmentRequest extends MessageReference {
  readonly attachmentId: string
  readonly action: 'preview' | 'save'
}

export type AttachmentResult =
  | { readonly status: 'previewed' }
  | { readonly status: 'saved'; readonly savedAs: string }
  | { readonly status: 'cancelled' }

export interface InlineContentRequest extends MessageReference {
  readonly cids: readonly string[]
  readonly body: boolean
  /** Under which the page can cancel the download. */
  readonly requestId?: string
}

export interface InlineImage {
  readonly cid: string
  readonly contentType: string
  readonly data: Uint8Array
}

export interface MailBody {
  readonly html?: string
  readonly text?: string
}

export interface InlineContent {
  readonly body?: MailBody
  readonly images: readonly InlineImage[]
}

/** True sets a flag, false clears it, absent leaves it alone. */
export type FlagChange = Partial<MailFlags>

export type MoveTarget = 'archive' | 'trash' | 'inbox' | 'junk' | { readonly path: string }

export interface MoveRequest {
  readonly accountId: string
  readonly folder: string
  readonly uids: readonly number[]
  readonly gmailMessageIds?: readonly string[]
  readonly target: MoveTarget
  /** Under which the UIDs were read; refused when the folder has been numbered anew since. */
  readonly uidValidity?: number
  /** An earlier page may have asked for this move already, and the server may have made half of it. */
  readonly resumed?: true
}

export interface OutgoingAttachment {
  readonly filename: string
  readonly contentType: string
  readonly content: Uint8Array
}

export interface ForwardedAttachments extends MessageReference {
  readonly attachmentIds: readonly string[]
  /** By which the message is found when it has been moved. */
  readonly messageId?: string
}

export interface SendRequest {
  readonly accountId: string
  /** The same for every try of the same message. Without one, the main process makes it. */
  readonly messageId?: string
  readonly to: readonly MailAddress[]
  readonly cc: readonly MailAddress[]
  readonly bcc: readonly MailAddress[]
  readonly subject: string
  readonly html: string
  readonly text: string
  readonly inReplyTo?: string
  readonly references?: readonly string[]
  readonly gmailThreadId?: string
  readonly attachments?: readonly OutgoingAttachment[]
  readonly forwarded?: ForwardedAttachments
}

export interface SendResult {
  readonly messageId: string
  readonly accepted: readonly string[]
  readonly rejected: readonly string[]
  /** What the server said of the first of those. */
  readonly refusal?: string
  /** The sent message's own id, where the Gmail API sent it. */
  readonly gmailMessageId?: string
}

/** How far the page is with a draft. `trouble` ends it, too, with something that the writer has to see. */
export type SendingState = 'begun' | 'done' | 'trouble'

export type RsvpStatus = 'accepted' | 'tentative' | 'declined'

export interface RsvpRequest {
  readonly accountId: string
  readonly mailId: string
  readonly status: RsvpStatus
  readonly invite: CalendarInvite
  /** The user, as the invitation names them. */
  readonly attendee: MailAddress
  readonly gmailThreadId?: string
}

export interface MailRequests {
  'mail:list-folders': (accountId: string) => MailFolder[]
  'mail:sync': (request: SyncRequest) => SyncResult
  'mail:fetch-older': (request: FetchOlderRequest) => FetchOlderResult
  'mail:attachment': (request: AttachmentRequest) => AttachmentResult
  'mail:inline-content': (request: InlineContentRequest) => InlineContent
  'mail:cancel-inline-content': (requestId: string) => void
  'mail:set-flags': (
    accountId: string,
    folder: string,
    uids: readonly number[] | { readonly gmailMessageIds: readonly string[] },
    change: FlagChange,
    uidValidity?: number
  ) => void
  /** For mail whose place the page doesn't know. That the account no longer has it is no failure. */
  'mail:mark-answered': (accountId: string, messageId: string) => void
  'mail:move': (request: MoveRequest) => void
  'mail:send': (request: SendRequest) => SendResult
  /** The program doesn't end between a draft's `begun` and its end. */
  'mail:note-sending': (draftId: string, state: SendingState) => void
  'mail:rsvp': (request: RsvpRequest) => void
}

export interface MailPushes {
  /** A message has left, but its server takes no copy of it, for this reason of its own. */
  'mail:sent-copy-refused': string
}
