import { setImmediate as nextTurn } from 'node:timers/promises'
import type { MailMessage } from '../../../shared/mail-message.ts'
import { MAX_MESSAGE_BYTES } from '../limits.ts'
import { toMailMessage } from '../message/mail-message.ts'
import { parseSource } from '../message/parse-source.ts'
import { folderChanged, type MessageSource, streamSources } from './fetch-messages.ts'
import type { ImapSession } from './imap-session.ts'

const BATCH_SIZE = 50

/** The open folder whose messages are wanted, under the name that the page knows. */
export interface OpenFolder {
  readonly session: ImapSession
  readonly path: string
  readonly uidValidity: number
}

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

/** Downloads in the given order until the budget is spent; at least one message, so that it gets on. */
export async function downloadMessages(
  folder: OpenFolder,
  pending: readonly DownloadItem[],
  budget: number
): Promise<Download> {
  const messages: MailMessage[] = []
  let handled = 0
  let spent = 0
  while (handled < pending.length && spent < budget) {
    const batch = nextBatch(pending.slice(handled, handled + BATCH_SIZE), budget - spent, handled === 0)
    if (batch.length === 0) break
    const { parsed, bytes } = await downloadBatch(folder, batch)
    messages.push(...parsed)
    spent += bytes
    handled += batch.length
  }
  const last = pending[handled - 1]
  return { messages, ...(last && { lastUid: last.uid }) }
}

/** As many items from the front as fit into what remains of the budget. */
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

/** Parses each message as it comes, while the server looks out the next: no more than one is held in memory. */
async function downloadBatch(
  folder: OpenFolder,
  batch: readonly DownloadItem[]
): Promise<{ readonly parsed: readonly MailMessage[]; readonly bytes: number }> {
  for (const { uid, size } of batch.filter(isOversized)) {
    console.warn(`[imap] skipping uid ${uid} in "${folder.path}": ${size} bytes exceeds the 25 MB limit`)
  }
  const missing = new Set(batch.filter((item) => !isOversized(item)).map(({ uid }) => uid))
  const parsed: MailMessage[] = []
  let received = 0
  for await (const item of streamSources(folder.session.client, [...missing])) {
    if (!missing.delete(item.uid)) continue
    received += item.source?.byteLength ?? 0
    const message = await parseMessage(folder, item)
    if (message) parsed.push(message)
    // Requests for other accounts, and the window itself, are served by the same thread.
    await nextTurn()
  }
  if (missing.size > 0) folderChanged()
  return {
    parsed: parsed.toSorted((a, b) => a.uid - b.uid),
    bytes: Math.max(
      received,
      batch.reduce((total, item) => total + reportedSize(item), 0)
    )
  }
}

/** A message that can't be read must not keep the rest of its folder from arriving: it is passed over. */
async function parseMessage(
  { session: { account }, path, uidValidity }: OpenFolder,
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
