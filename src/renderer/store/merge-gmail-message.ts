import type { MailMessage } from '../../shared/mail-message.ts'
import type { PelliwickDB } from './database.ts'
import type { MailMetadata } from './insight-row.ts'
import { mergeMessage } from './merge-message.ts'
import type { MessageRow, StoredMessage } from './message-row.ts'
import type { ReplacedRow } from './remap-gmail-references.ts'

export interface MergedGmailMessage {
  readonly message: StoredMessage
  /** It wasn't cached in this folder. */
  readonly isNew: boolean
  /** Earlier rows of the same message, whose references it takes over once it is stored. */
  readonly replaced: readonly ReplacedRow[]
}

/**
 * Merges one message with the copies that are cached or remembered of it. Gmail has one message where we have
 * a row for each of its labels, and what the user did to one of them holds for all.
 */
export async function mergeGmailMessage(
  database: PelliwickDB,
  fetched: MailMessage,
  hasPendingFlags: (id: string) => boolean
): Promise<MergedGmailMessage> {
  const { id, accountId, gmailMessageId } = fetched
  const exact = await database.messages.get(id)
  const live = await gmailCopies(database, accountId, gmailMessageId)
  const other = exact ?? live[0]
  const remembered = await rememberedCopies(database, fetched)
  const cached = other ?? remembered[0]?.row

  const insight = other ? await database.insights.get(other.id) : remembered[0]?.insight
  if (insight && insight.mailId !== id) await database.insights.put({ ...insight, mailId: id })

  const merged = mergeMessage(fetched, cached)
  const flags = cached && hasPendingFlags(cached.id) ? cached.flags : merged.flags
  const answered = [...live, ...remembered.map(({ row }) => row)].some(
    (row) => row.gmailMessageId === gmailMessageId && row.flags.answered
  )
  const message = { ...merged, flags: { ...flags, answered: flags.answered || answered } }
  return { message, isNew: !exact, replaced: remembered.map(({ row }) => ({ source: row, target: message })) }
}

/** The cached rows of one Gmail message, in whatever folders. */
export async function gmailCopies(
  { messages }: PelliwickDB,
  accountId: string,
  gmailMessageId: string | undefined
): Promise<MessageRow[]> {
  if (gmailMessageId === undefined) return []
  return messages.where('[accountId+gmailMessageId]').equals([accountId, gmailMessageId]).toArray()
}

/** Copies under other labels first, then those from before the account was read over the Gmail API. */
async function rememberedCopies(
  { mailMetadata }: PelliwickDB,
  { accountId, messageId, gmailMessageId }: MailMessage
): Promise<MailMetadata[]> {
  const byGmailId =
    gmailMessageId === undefined
      ? []
      : await mailMetadata.where('[accountId+gmailMessageId]').equals([accountId, gmailMessageId]).toArray()
  const byMessageId =
    messageId === '' ? [] : await mailMetadata.where('[accountId+messageId]').equals([accountId, messageId]).toArray()
  return [...byGmailId, ...byMessageId.filter((entry) => entry.gmailMessageId === undefined)]
}
