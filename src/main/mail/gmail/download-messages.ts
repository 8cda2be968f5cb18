import type { GmailLabelUpdate, MailDateRange, MissedMessage, MissedReason } from '../../../bridge/mail.ts'
import { gmailFolderContains } from '../../../shared/gmail-labels.ts'
import { MADE_UP_ID_HOST, makeGmailMailId } from '../../../shared/mail-ids.ts'
import type { MailMessage } from '../../../shared/mail-message.ts'
import { isUserFacingError } from '../../../shared/user-facing-error.ts'
import { MAX_MESSAGE_BYTES, MAX_PAGE_SIZE } from '../limits.ts'
import { parsers } from '../parsing/parser-pool.ts'
import { UnreadableMessage } from '../parsing/parser-thread.ts'
import type { GmailMessage } from './api-schemas.ts'
import { GmailHttpError } from './gmail-errors.ts'
import { READ_UNITS } from './gmail-quota.ts'
import type { GmailSession } from './gmail-session.ts'
import { RESPONSE_TOO_LARGE_MESSAGE } from './json-response.ts'
import { flagsFromLabels, labelUpdate, receiptTime } from './label-updates.ts'
import { DOWNLOAD_CONCURRENCY, parallelMap } from './parallel-map.ts'
import { NO_SOURCE_MESSAGE, readMetadata, readSource, SOURCE_TOO_LARGE_MESSAGE, unlessGone } from './read-message.ts'
import { RefusedMessages } from './refused-messages.ts'

/** Which messages are wanted, and which of them the page should get. */
export interface Wanted {
  readonly folder: string
  readonly ids: readonly string[]
  readonly dateRange?: MailDateRange | undefined
  /** How many of them are dealt with at most. */
  readonly limit?: number
  /** After the first few, none is read that would leave fewer units of the quota than these. */
  readonly keepFree: number
  /** Ends early when another task waits. */
  readonly givesWay?: boolean
}

export interface Downloaded {
  readonly messages: readonly MailMessage[]
  readonly missed: readonly MissedMessage[]
  readonly labelUpdates: readonly GmailLabelUpdate[]
  readonly deletedIds: readonly string[]
  /** What is left for the next time, in its order. */
  readonly pendingIds: readonly string[]
  /** Google stopped answering on the way. */
  readonly cutShort: boolean
}

export const NOTHING_DOWNLOADED: Downloaded = {
  messages: [],
  missed: [],
  labelUpdates: [],
  deletedIds: [],
  pendingIds: [],
  cutShort: false
}

/** What the messages cost that are looked up and downloaded side by side. */
export const GROUP_UNITS = DOWNLOAD_CONCURRENCY * 2 * READ_UNITS

/** Looks each message up and downloads those that belong to the folder, until limit, budget or quota is reached. */
export async function downloadMessages(session: GmailSession, wanted: Wanted): Promise<Downloaded> {
  const { ids, limit = MAX_PAGE_SIZE } = wanted
  const budget = session.limits.byteBudget
  const messages: MailMessage[] = []
  const missed: MissedMessage[] = []
  const deleted = new Set<string>()
  const updates: GmailLabelUpdate[] = []
  const refused = new RefusedMessages(session)
  let handled = 0
  let spent = 0
  let cutShort = false

  while (handled < Math.min(ids.length, limit) && spent < budget) {
    if (handled > 0 && mustStop(session, wanted)) break
    const beginning = handled
    try {
      const group = ids.slice(handled, Math.min(handled + DOWNLOAD_CONCURRENCY, limit))
      const found = await parallelMap(group, (id) => refused.unlessRefused(id, unlessGone(readMetadata(session, id))))

      const queue: GmailMessage[] = []
      let planned = spent
      let full = false
      for (const [index, message] of found.entries()) {
        if (message === null) {
          deleted.add(group[index] ?? '')
        } else if (message) {
          if (isWanted(message, wanted)) {
            planned += sizeOf(message)
            // The very first one always goes through, or a small budget would never get past it.
            full = planned > budget && handled > 0
            if (full) break
            queue.push(message)
          }
          updates.push(labelUpdate(message))
        }
        handled++
      }

      const downloads = await parallelMap(queue, (message) =>
        refused.unlessRefused(message.id, download(session, wanted, message))
      )
      for (const [index, { bytes, message } = { bytes: 0 }] of downloads.entries()) {
        const id = queue[index]?.id ?? ''
        spent += bytes
        if (message === null) deleted.add(id)
        else if (typeof message === 'string') missed.push({ id, reason: message })
        else if (message) messages.push(message)
      }
      for (const [id, error] of await refused.passOver(messages.at(-1)?.gmailMessageId)) {
        logLeftOut(id, wanted.folder, `refused with HTTP ${error.status}`)
        missed.push({ id, reason: 'withheld' })
      }
      if (full) break
    } catch (error) {
      // What has come stays, as Google may be out of order for a while.
      if (beginning === 0 || !(error instanceof GmailHttpError)) throw error
      handled = beginning
      cutShort = true
      break
    }
  }
  return {
    messages,
    missed,
    labelUpdates: updates.filter(({ gmailMessageId }) => !deleted.has(gmailMessageId)),
    deletedIds: [...deleted],
    pendingIds: ids.slice(handled),
    cutShort
  }
}

/** Whether a few more messages can be downloaded now and still leave so many units. */
export function hasRoom(session: GmailSession, keepFree: number): boolean {
  return session.delayFor(keepFree + GROUP_UNITS) === 0
}

function mustStop(session: GmailSession, { keepFree, givesWay = false }: Wanted): boolean {
  return !hasRoom(session, keepFree) || (givesWay && session.isAwaited())
}

function logLeftOut(id: string, folder: string, reason: string): void {
  console.warn(`[gmail] leaving message ${id} out of "${folder}": ${reason}`)
}

function sizeOf({ sizeEstimate = MAX_MESSAGE_BYTES }: GmailMessage): number {
  return sizeEstimate
}

function isWanted(message: GmailMessage, { folder, dateRange }: Wanted): boolean {
  if (!gmailFolderContains(folder, message.labelIds)) return false
  if (sizeOf(message) > MAX_MESSAGE_BYTES) return false
  const header = message.payload?.headers?.find(({ name }) => name.toLowerCase() === 'date')
  const sentAt = Date.parse(header?.value ?? '')
  const date = Number.isFinite(sentAt) ? sentAt : receiptTime(message)
  return date === undefined || isInRange(date, dateRange)
}

function isInRange(date: number, { since, before }: MailDateRange = {}): boolean {
  return (since === undefined || date >= since) && (before === undefined || date < before)
}

/**
 * One message with what it took from the budget. Null stands for one that is gone, nothing for one out of range, and
 * one that can't be read must not keep the rest of its folder from arriving.
 */
async function download(
  session: GmailSession,
  { folder, dateRange }: Wanted,
  message: GmailMessage
): Promise<{ readonly bytes: number; readonly message?: MailMessage | MissedReason | null }> {
  const { id } = message
  const leaveOut = (error: unknown) => logLeftOut(id, folder, error instanceof Error ? error.message : 'unknown error')
  let source: Uint8Array | null
  try {
    source = await unlessGone(readSource(session, id, MAX_MESSAGE_BYTES))
  } catch (error) {
    if (!isLasting(error)) throw error
    leaveOut(error)
    return { bytes: sizeOf(message), message: 'unusable' }
  }
  if (!source) return { bytes: 0, message: null }
  const bytes = source.byteLength
  try {
    const converted = await convert(session, folder, message, source)
    return isInRange(converted.date, dateRange) ? { bytes, message: converted } : { bytes }
  } catch (error) {
    if (!(error instanceof UnreadableMessage)) throw error
    leaveOut(error)
    return { bytes, message: 'unusable' }
  }
}

/** Whether the message itself is at fault, so that it would fail every time. */
function isLasting(error: unknown): boolean {
  const messages = [RESPONSE_TOO_LARGE_MESSAGE, SOURCE_TOO_LARGE_MESSAGE, NO_SOURCE_MESSAGE]
  return isUserFacingError(error) && messages.includes(error.message)
}

async function convert(
  { account }: GmailSession,
  folder: string,
  message: GmailMessage,
  source: Uint8Array
): Promise<MailMessage> {
  const { id, threadId, labelIds } = message
  const receivedAt = receiptTime(message)
  const converted = await parsers.read('message', source, {
    accountId: account.id,
    folder,
    uid: 0,
    uidValidity: 0,
    flags: [],
    selfEmail: account.email,
    gmailLabelIds: labelIds,
    // The same in every folder.
    fallbackMessageId: `<gmail-${id}@${MADE_UP_ID_HOST}>`,
    ...(receivedAt !== undefined && { internalDate: receivedAt })
  })
  return {
    ...converted,
    id: makeGmailMailId(account.id, folder, id),
    flags: flagsFromLabels(labelIds),
    gmailMessageId: id,
    ...(threadId !== undefined && { gmailThreadId: threadId }),
    gmailLabelIds: labelIds
  }
}
