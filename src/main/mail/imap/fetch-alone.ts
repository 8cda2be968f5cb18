import type { FetchMessageObject } from 'imapflow'
import type { MissedReason } from '../../../bridge/mail.ts'
import { MAX_MESSAGE_BYTES } from '../limits.ts'
import { fetchMessages, folderChanged, type MessageSource } from './fetch-messages.ts'
import type { FolderLine } from './folder-line.ts'
import { isConnectionError, isRefusal } from './imap-errors.ts'
import { stillPresent } from './search-uids.ts'

const PIECE_BYTES = 1024 * 1024
const SAMPLE_BYTES = 1024

type Answer = { readonly row: FetchMessageObject; readonly bytes: Buffer } | { readonly error?: unknown }

/**
 * Asks for the message at which a download has failed, piece by piece, so that a line that keeps breaking
 * brings it in the end. Answers why it doesn't come, where the server hands out others.
 */
export async function fetchAlone(line: FolderLine, uid: number): Promise<MessageSource | MissedReason> {
  const pieces: Buffer[] = []
  for (;;) {
    const answer = await persist(line, uid, pieces.length * PIECE_BYTES)
    if (typeof answer === 'string') return answer
    const { row, bytes } = answer
    pieces.push(bytes.subarray(0, PIECE_BYTES))
    // Each piece is asked for with one byte more, which tells that there is another.
    if (bytes.byteLength <= PIECE_BYTES || pieces.length * PIECE_BYTES > MAX_MESSAGE_BYTES) {
      const { flags = new Set<string>(), internalDate } = row
      return { uid, source: Buffer.concat(pieces), flags, internalDate }
    }
  }
}

/** A piece of a message that is there and fails twice, while another comes in between, is the message's own trouble. */
async function persist(line: FolderLine, uid: number, start: number) {
  const first = await askForPiece(line, uid, start)
  if ('row' in first) return first
  if ((await stillPresent(await line.open(), [uid])).length === 0) return 'gone'
  // A server that hands out nothing is out of order, and passing over would hide all of the folder's mail.
  if (!(await handsOutAnother(line, uid))) throw first.error ?? folderChanged()
  const second = await askForPiece(line, uid, start)
  return 'row' in second ? second : 'withheld'
}

async function askForPiece(line: FolderLine, uid: number, start: number): Promise<Answer> {
  const client = await line.open()
  try {
    const query = { flags: true, internalDate: true, source: { start, maxLength: PIECE_BYTES + 1 } }
    const row = (await fetchMessages(client, `${uid}`, query)).find((item) => item.uid === uid)
    return row?.source ? { row, bytes: row.source } : {}
  } catch (error) {
    if (isRefusal(error) || isConnectionError(error)) return { error }
    throw error
  }
}

/** Tries a few from all over the folder: damaged messages like to lie side by side. */
async function handsOutAnother(line: FolderLine, uid: number): Promise<boolean> {
  const { mailbox } = await line.open()
  const count = mailbox ? mailbox.exists : 0
  // Beside the only message there is none to judge the server by, and passing over hides no more than that one.
  if (count === 1) return true
  for (const position of new Set([Math.ceil(count / 2), 1, count, Math.ceil(count / 4), count - 1])) {
    if (position < 1) continue
    const client = await line.open()
    try {
      const rows = await client.fetchAll(`${position}`, { uid: true, source: { maxLength: SAMPLE_BYTES } })
      if (rows.some((row) => row.source && row.uid !== uid)) return true
    } catch (error) {
      if (!isRefusal(error) && !isConnectionError(error)) throw error
    }
  }
  return false
}
