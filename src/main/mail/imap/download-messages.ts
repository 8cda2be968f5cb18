import { setImmediate as nextTurn } from 'node:timers/promises'
import type { MailMessage } from '../../../shared/mail-message.ts'
import { MAX_MESSAGE_BYTES } from '../limits.ts'
import { toMailMessage } from '../message/mail-message.ts'
import { parseSource } from '../message/parse-source.ts'
import { fetchAlone } from './fetch-alone.ts'
import { type MessageSource, streamSources } from './fetch-messages.ts'
import type { FolderLine } from './folder-line.ts'
import { isConnectionError, isRefusal } from './imap-errors.ts'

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

/** What has arrived, by UID; null for a message that was passed over. */
type Arrived = Map<number, MailMessage | null>

/**
 * Downloads in the given order until the budget is spent; at least one message, so that it gets on. When it
 * fails on the way, the unbroken beginning counts, and the next download goes on there.
 */
export async function downloadMessages(
  line: FolderLine,
  pending: readonly DownloadItem[],
  budget: number
): Promise<Download> {
  const arrived: Arrived = new Map()
  try {
    await downloadBatches(line, pending, budget, arrived)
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
  arrived: Arrived
): Promise<void> {
  let spent = 0
  while (arrived.size < pending.length && spent < budget) {
    const items = pending.slice(arrived.size, arrived.size + BATCH_SIZE)
    const fitting = nextBatch(items, budget - spent, arrived.size === 0)
    if (fitting.length === 0) return
    spent += await downloadBatch(line, nextBatch(fitting, BATCH_BYTES, true), arrived)
    // On a bad line the user gets to see what is there before the rest is waited for.
    if (line.hasBroken && arrived.values().some((message) => message !== null)) return
  }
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

/**
 * Parses each message as it comes, while the server looks out the next: no more than one is held in memory.
 * Answers what the batch takes from the budget.
 */
async function downloadBatch(line: FolderLine, batch: readonly DownloadItem[], arrived: Arrived): Promise<number> {
  for (const { uid, size } of batch.filter(isOversized)) {
    console.warn(`[imap] skipping uid ${uid} in "${line.path}": ${size} bytes exceeds the 40 MB limit`)
    arrived.set(uid, null)
  }
  const missing = new Set(batch.filter((item) => !isOversized(item)).map(({ uid }) => uid))
  let received = 0
  const take = async (uid: number, item: MessageSource | undefined) => {
    if (!missing.delete(uid)) return
    received += item?.source?.byteLength ?? 0
    arrived.set(uid, item ? await parseMessage(line, item) : null)
    // Requests for other accounts, and the window itself, are served by the same thread.
    await nextTurn()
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

/** A message that can't be read must not keep the rest of its folder from arriving: it is passed over. */
async function parseMessage(
  { session: { account }, path, uidValidity }: FolderLine,
  { uid, source, flags, internalDate }: MessageSource
): Promise<MailMessage | null> {
  try {
    if (!source) throw new Error('the server has no source for it')
    if (source.byteLength > MAX_MESSAGE_BYTES) throw new Error('it is larger than the server said')
    return toMailMessage(await parseSource(source), {
      accountId: account.id,
      folder: path,
      uid,
      uidValidity,
      flags,
      selfEmail: account.email,
      ...(internalDate !== undefined && { internalDate: new Date(internalDate).getTime() })
    })
  } catch (error) {
    const reason = error instanceof Error ? error.message : 'unknown error'
    console.warn(`[imap] could not parse uid ${uid} in "${path}": ${reason}`)
    return null
  }
}
