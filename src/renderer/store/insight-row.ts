import type { Insight } from '../../shared/insight.ts'
import type { MessageRow } from './message-row.ts'

export interface StoredInsight extends Insight {
  /** The labels that this insight put on the mail; the others were there before. */
  readonly addedLabels?: readonly string[]
}

/** What is remembered of a row that has left while its message may come back under another id. */
export interface MailMetadata {
  readonly id: string
  readonly accountId: string
  readonly messageId: string
  readonly gmailMessageId?: string
  /** When it left its folder over IMAP. Such a memory goes once it is inherited, or has grown old. */
  readonly leftAt?: number
  readonly row: MessageRow
  readonly insight?: StoredInsight
}
