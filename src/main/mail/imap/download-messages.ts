import type { MissedMessage, MissedReason } from '../../../bridge/mail.ts'
import type { MailMessage } from '../../../shared/mail-message.ts'
import { MAX_MESSAGE_BYTES } from '../limits.ts'
import { fetchAlone } from './fetch-alone.ts'
import { type MessageSource, streamSources } from './fetch-messages.ts'
import type { FolderLine } from './folder-line.ts'
import { isConnectionError, isRefusal } from './imap-errors.ts'
import { ParsedMessages } from './parsed-messages.ts'

const BATCH_SIZE = 50
/** Servers answer upwards whatever the order asked: on the way down, a batch counts only once it is whole. */
const BATCH_BYTES = 2 * 1024 * 1024
const RESUME_IN_MS = 30_000

/** A message as a listing knows it. Some servers don't tell a size. */
export interface DownloadItem {
  readonly uid: number
  readonly size?: number | undefined
}

export interface Download {
  readonly messages: readonly MailMessage[]
  readonly missed: readonly MissedMessage[]
  /** The last item that was dealt with, be it by passing over it; absent when none was. */
  readonly lastUid?: number
  /** Set when the server stopped handing out mail before all was here, as those do that limit their rate. */
  readonly resumeInMs?: number
}

interface DownloadOptions {
  /** Messages that have come already, and are not asked for again. */
  readonly parsed?: ParsedMessages | undefined
  /** The connection has done its part, without a failure; the last messages are still being parsed. */
  readonly onDownloaded?: () => void
  /** Ends early, but not without a message, when another operation waits. */
  readonly givesWay?: boolean
}

/**
 * Downloads in the given order until the budget is spent; at least one message, so that it gets on. When it
 * fails on the way, the unbroken beginning counts, and the next download goes on there. Without a beginning, what has
 * come counts all the same, and those before it are missed.
 */
export async function downloadMessages(
  line: FolderLine,
  pending: readonly DownloadItem[],
  budget: number,
  { parsed = new ParsedMessages(line), onDownloaded, givesWay = false }: DownloadOptions = {}
): Promise<Download> {
  const arrived = parsed.done
  let cutShort = false
  try {
    await downloadBatches(line, pending, budget, parsed, givesWay)
      .then(onDownloaded)
      .finally(() => parsed.settled())
  } catch (error) {
    if (!pending.some(({ uid }) => arrived.has(uid))) throw error
    cutShort = true
  }
  const gap = pending.findIndex(({ uid }) => !arrived.has(uid))
  const end = gap === 0 ? pending.findLastIndex(({ uid }) => arrived.has(uid)) + 1 : gap
  const handled = end < 0 ? pending : pending.slice(0, end)
  const last = handled.at(-1)
  const messages: MailMessage[] = []
  const missed: MissedMessage[] = []
  for (const { uid } of handled) {
    const outcome = arrived.get(uid) ?? 'withheld'
    if (typeof outcome === 'string') missed.push({ id: String(uid), reason: outcome })
    else messages.push(outcome)
  }
  return {
    messages: messages.toSorted((a, b) => a.uid - b.uid),
    missed,
    ...(last && { lastUid: last.uid }),
    ...(cutShort && { resumeInMs: RESUME_IN_MS })
  }
}

async function downloadBatches(
  line: FolderLine,
  pending: readonly DownloadItem[],
  budget: number,
  parsed: ParsedMessages,
  givesWay: boolean
): Promise<void> {
  let spent = 0
  for (let next = 0; next < pending.length && spent < budget; ) {
    const fitting = nextBatch(pending.slice(next, next + BATCH_SIZE), budget - spent, next === 0)
    if (fitting.length === 0) return
    const batch = nextBatch(fitting, BATCH_BYTES, true)
    spent += await downloadBatch(line, batch, parsed)
    next += batch.length
    if (givesWay && line.session.isAwaited()) return
    if (!line.hasBroken) continue
    // On a bad line the user gets to see what is there before the rest is waited for.
    await parsed.settled()
    if (parsed.done.values().some((outcome) => typeof outcome !== 'string')) return
  }
}

/** The UIDs from the front that surely make a small download: none from the first whose size isn't told. */
export function firstBatch(items: readonly DownloadItem[]): number[] {
  const end = items.findIndex((item) => item.size === undefined || isOversized(item))
  return nextBatch(end < 0 ? items : items.slice(0, end), BATCH_BYTES, false).map(({ uid }) => uid)
}

/** As many items from the front as fit into so many bytes. */
function nextBatch(items: readonly DownloadItem[], remaining: number, mustProgress: boolean): readonly DownloadItem[] {
  let total = 0
  const end = items.findIndex((item, index) => {
    total += reportedSize(item)
    return total > remaining && !(mustProgress && index === 0)
  })
  return end < 0 ? items : items.slice(0, end)
}

function isOversized({ size = 0 }: DownloadItem): boolean {
  return size > MAX_MESSAGE_BYTES
}

/** What an item takes from the budget; one that is passed over takes nothing. */
function reportedSize(item: DownloadItem): number {
  return isOversized(item) ? 0 : (item.size ?? 0)
}

/** Answers what the batch takes from the budget, as soon as it has come: the next is fetched while it is parsed. */
async function downloadBatch(
  line: FolderLine,
  batch: readonly DownloadItem[],
  parsed: ParsedMessages
): Promise<number> {
  for (const { uid, size } of batch.filter(isOversized)) {
    console.warn(`[imap] skipping uid ${uid} in "${line.path}": ${size} bytes exceeds the 40 MB limit`)
    parsed.passOver(uid, 'unusable')
  }
  const missing = new Set(batch.filter((item) => !isOversized(item) && !parsed.has(item.uid)).map(({ uid }) => uid))
  let received = 0
  const take = async (uid: number, item: MessageSource | MissedReason) => {
    if (!missing.delete(uid)) return
    if (typeof item === 'string') return parsed.passOver(uid, item)
    received += item.source.byteLength
    await parsed.add(item)
  }
  while (missing.size > 0) {
    const client = await line.open()
    try {
      for await (const item of streamSources(client, [...missing])) await take(item.uid, item)
    } catch (error) {
      if (!isRefusal(error) && !isConnectionError(error)) throw error
    }
    if (missing.size === 0) break
    const stuckAt = Math.min(...missing)
    const item = await fetchAlone(line, stuckAt)
    if (item === 'withheld') console.warn(`[imap] the server withholds uid ${stuckAt} in "${line.path}"`)
    await take(stuckAt, item)
  }
  return Math.max(
    received,
    batch.reduce((total, item) => total + reportedSize(item), 0)
  )
}
