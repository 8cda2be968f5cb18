import type { SummaryLanguage, WritingStyle } from '../../bridge/ai.ts'
import type { ForwardedAttachments } from '../../bridge/mail.ts'
import type { MailAddress } from '../../shared/email-address.ts'

/** A message being written, as it outlives the page: with everything but the files the user picked. */
export interface SavedDraft {
  readonly id: string
  readonly mode: 'new' | 'reply' | 'forward'
  readonly accountId: string
  readonly to: string
  readonly cc: string
  readonly bcc: string
  readonly showCc: boolean
  readonly showBcc?: boolean
  readonly subject: string
  readonly html: string
  readonly text: string
  readonly attachments?: readonly {
    readonly id: string
    readonly kind: 'forwarded'
    readonly filename: string
    readonly contentType: string
    readonly size: number
    readonly attachmentId: string
  }[]
  readonly style: WritingStyle
  readonly language: SummaryLanguage
  /** The mail that is answered or forwarded. */
  readonly sourceMailId?: string
  readonly quoted?: {
    readonly from: MailAddress
    readonly date: number
    readonly subject: string
    readonly text: string
  }
  readonly inReplyTo?: string
  readonly references?: readonly string[]
  readonly gmailThreadId?: string
  readonly forwardOf?: Omit<ForwardedAttachments, 'attachmentIds'>
  readonly replyDraftId?: string
  readonly aiReply?: boolean
  readonly aiAssisted?: boolean
  /** Made by the first try to send it, and good for every further one until the message is changed. */
  readonly messageId?: string
  /** On its way since then. Such a record stays until its send is answered, whatever is open meanwhile. */
  readonly sendingSince?: number
  /** Nobody knows what became of an earlier try. */
  readonly maybeSent?: true
  /** The names of the picked files. */
  readonly unsavedFiles?: readonly string[]
  readonly updatedAt: number
}
