import type { DraftRequest, SummaryLanguage } from '../../bridge/ai.ts'
import type { MessageReference } from '../../bridge/mail.ts'
import type { MailAddress } from '../../shared/email-address.ts'

/** A reply to all is a reply. */
export type ComposeMode = 'new' | 'reply' | 'forward'

/** The mail that stands under a reply or forward. It is no part of the body; sending adds it. */
export interface QuotedMessage {
  readonly from: MailAddress
  readonly date: number
  readonly subject: string
  readonly text: string
}

interface AttachedFile {
  readonly id: string
  readonly filename: string
  readonly contentType: string
  readonly size: number
}

/** A file that the user picked, pasted or dropped. */
export interface PickedFile extends AttachedFile {
  readonly kind: 'file'
  readonly content: Uint8Array
}

/** A file of the forwarded mail. Its bytes never pass through the page. */
export interface ForwardedFile extends AttachedFile {
  readonly kind: 'forwarded'
  /** Its id inside the forwarded mail. */
  readonly attachmentId: string
}

export type ComposeAttachment = PickedFile | ForwardedFile

/** The message being written. Every change makes a new record. */
export interface ComposeDraft {
  readonly id: string
  readonly mode: ComposeMode
  readonly accountId: string
  /** The address fields as the user sees them; they are read when the message is sent. */
  readonly to: string
  readonly cc: string
  readonly bcc: string
  readonly showCc: boolean
  readonly showBcc: boolean
  readonly subject: string
  readonly html: string
  readonly text: string
  readonly attachments: readonly ComposeAttachment[]
  /** Names of picked files that a restart has cost the draft, until they are attached again. */
  readonly missingFiles?: readonly string[]
  readonly style: DraftRequest['style']
  readonly language: SummaryLanguage
  /** The mail that is answered or forwarded. */
  readonly sourceMailId?: string
  readonly quoted?: QuotedMessage
  readonly inReplyTo?: string
  readonly references?: readonly string[]
  readonly gmailThreadId?: string
  readonly forwardOf?: MessageReference
  /** The queued reply that the draft was opened from. */
  readonly replyDraftId?: string
  /** The body is a reply that was written unasked or at one press of a button. */
  readonly aiReply?: boolean
  readonly aiAssisted?: boolean
}
