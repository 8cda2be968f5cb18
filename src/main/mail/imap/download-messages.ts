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

/** A message as a listing knows it. Some servers don't tell a size. */
export interface DownloadItem {
  readonly uid: number
  readonly size?: number | undefined
}

export interface Download {
  readonly messages: readonly MailMessage[]
  /** The last item that was dealt with, be it by passing over it; absent when none was. */
  readonly lastUid?: number
}

interface DownloadOptions {
  /** Messages that have come already, and are not asked for again. */
  readonly parsed?: ParsedMessages | undefined
  /** The connection has done its part, without a failure; the last messages are still being parsed. */
  readonly onDownloaded?: () => void
}

/**
 * Downloads in the given order until the budget is spent; at least one message, so that it gets on. When it
 * fails on the way, the unbroken beginning counts, and the next download goes on there.
 */
export async function downloadMessages(
  line: FolderLine,
  pending: readonly DownloadItem[],
  budget: number,
  { parsed = new ParsedMessages(line), onDownloaded }: DownloadOptions = {}
): Promise<Download> {
  const arrived = parsed.done
  try {
    await downloadBatches(line, pending, budget, parsed)
      .then(onDownloaded)
      .finally(() => parsed.settled())
  } catch (error) {
    if (!pending[0] || !arrived.has(pending[0].uid)) throw error
  }
  const gap = pending.findIndex(({ uid }) => !arrived.has(uid))
  const handled = gap < 0 ? pending : pending.slice(0, gap)
  const last = handled.at(-1)
  return {
    messages: handled.flatMap(({ uid }) => arrived.get(uid) ?? []).toSorted((a, b) => a.uid - b.uid),
    ...(last && { lastUid: last.uid })
  }
}

async function downloadBatches(
  line: FolderLine,
  pending: readonly DownloadItem[],
  budget: number,
  parsed: ParsedMessages
): Promise<void> {
  let spent = 0
  for (let next = 0; next < pending.length && spent < budget; ) {
    const fitting = nextBatch(pending.slice(next, next + BATCH_SIZE), budget - spent, next === 0)
    if (fitting.length === 0) return
    const batch = nextBatch(fitting, BATCH_BYTES, true)
    spent += await downloadBatch(line, batch, parsed)
    next += batch.length
    if (!line.hasBroken) continue
    // On a bad line the user gets to see what is there before the rest is waited for.
    await parsed.settled()
    if (parsed.done.values().some((message) => message !== null)) return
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
    parsed.passOver(uid)
  }
  const missing = new Set(batch.filter((item) => !isOversized(item) && !parsed.has(item.uid)).map(({ uid }) => uid))
  let received = 0
  const take = async (uid: number, item: MessageSource | undefined) => {
    if (!missing.delete(uid)) return
    received += item?.source?.byteLength ?? 0
    if (item) await parsed.add(item)
    else parsed.passOver(uid)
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
    await take(stuckAt, await fetchAlone(line, stuckAt))
  }
  return Math.max(
    received,
    batch.reduce((total, item) => total + reportedSize(item), 0)
  )
}
