import type { SyncedRecord } from '../../shared/account-sync.ts'
import type { MailAddress } from '../../shared/email-address.ts'
import { sameEmail } from '../../shared/email-address.ts'
import type { MailAccount } from '../../shared/mail-account.ts'

export const MAX_REPLY_SUBJECT_CHARS = 500
export const MAX_REPLY_SNIPPET_CHARS = 300

/** A reply that was written unasked and waits for the user. */
export interface ReplyDraft extends SyncedRecord {
  /** Made from the mailbox and the answered Message-ID, so that it is the same on every device. */
  readonly id: string
  /** The address of the mailbox, in lower case. */
  readonly account: string
  readonly messageId: string
  readonly references: readonly string[]
  readonly from: MailAddress
  /** The recipients of the reply. */
  readonly to: readonly MailAddress[]
  readonly cc: readonly MailAddress[]
  /** The subject, date and preview of the answered mail. */
  readonly subject: string
  readonly date: number
  readonly snippet: string
  readonly need: 'needed' | 'optional'
  readonly reason: string
  readonly text: string
  readonly createdAt: number
  /** Differs from `createdAt` once the user has changed the text. */
  readonly updatedAt: number
  /** The account has brought this text: whatever was typed in it was typed on another device. */
  readonly pulled?: true
}

/** What a draft says, without its name and the bookkeeping of the sync. */
export type ReplyContent = Omit<ReplyDraft, 'id' | 'pulled' | keyof SyncedRecord>

/** What was decided for a mail, so that nobody is asked about it twice. */
export interface ReplyCheck {
  readonly id: string
  readonly decision: 'needed' | 'optional' | 'none' | 'skipped' | 'handled'
  readonly checkedAt: number
}

export function accountOfDraft(
  draft: Pick<ReplyDraft, 'account'>,
  accounts: readonly MailAccount[]
): MailAccount | undefined {
  return accounts.find(({ email }) => sameEmail(email, draft.account))
}

/** Whether the user has typed in it since the AI wrote it. */
export function isEdited({ createdAt, updatedAt }: Pick<ReplyContent, 'createdAt' | 'updatedAt'>): boolean {
  return updatedAt !== createdAt
}
