import type { FetchMessageObject } from 'imapflow'
import { MAX_MESSAGE_BYTES } from '../limits.ts'
import { fetchMessages, folderChanged, type MessageSource } from './fetch-messages.ts'
import type { FolderLine } from './folder-line.ts'
import { isConnectionError, isRefusal } from './imap-errors.ts'
import { stillPresent } from './search-uids.ts'

const PIECE_BYTES = 1024 * 1024
const ATTEMPTS_PER_PIECE = 3
/** So much a server may say around a message without a byte of it: the start of its row, a BYE. */
const CHATTER_BYTES = 512
const SAMPLE_BYTES = 1024

type Answer =
  | { readonly type: 'piece'; readonly row: FetchMessageObject; readonly bytes: Buffer }
  /** The server said no, said nothing, or hung up before a byte of the message. */
  | { readonly type: 'withheld'; readonly error?: unknown }
  /** In the middle of the message, which is the line's fault. */
  | { readonly type: 'broken'; readonly error: unknown }

/**
 * Asks for the message at which a download has failed, piece by piece, so that a line that keeps breaking
 * brings it in the end. It comes without a source when the server keeps this very message back, and not at all
 * when it has been deleted.
 */
export async function fetchAlone(line: FolderLine, uid: number): Promise<MessageSource | undefined> {
  let answer = await askForPiece(line, uid, 0)
  if (answer.type === 'withheld') {
    if ((await stillPresent(await line.open(), [uid])).length === 0) return undefined
    // A server that hands out nothing is out of order, and passing over would lose all of the folder's mail.
    if (!(await handsOutAnother(line, uid))) fail(answer)
    // Asked again, since it may have come back to order just in between.
    answer = await askForPiece(line, uid, 0)
    if (answer.type === 'withheld') return { uid, source: null, flags: new Set() }
  }
  if (answer.type === 'broken') fail(answer)

  const { flags = new Set<string>(), internalDate } = answer.row
  const pieces: Buffer[] = []
  let { bytes } = answer
  // Each piece is asked for with one byte more, which tells that there is another.
  while (bytes.byteLength === PIECE_BYTES + 1 && pieces.length * PIECE_BYTES <= MAX_MESSAGE_BYTES) {
    pieces.push(bytes.subarray(0, PIECE_BYTES))
    bytes = await laterPiece(line, uid, pieces.length * PIECE_BYTES)
  }
  return { uid, source: Buffer.concat([...pieces, bytes]), flags, internalDate }
}

async function laterPiece(line: FolderLine, uid: number, start: number): Promise<Buffer> {
  for (let attempt = 1; ; attempt++) {
    const answer = await askForPiece(line, uid, start)
    if (answer.type === 'piece') return answer.bytes
    if (attempt === ATTEMPTS_PER_PIECE) fail(answer)
  }
}

async function askForPiece(line: FolderLine, uid: number, start: number): Promise<Answer> {
  const client = await line.open()
  const before = client.stats().received
  try {
    const query = { flags: true, internalDate: true, source: { start, maxLength: PIECE_BYTES + 1 } }
    const row = (await fetchMessages(client, `${uid}`, query)).find((item) => item.uid === uid)
    return row?.source ? { type: 'piece', row, bytes: row.source } : { type: 'withheld' }
  } catch (error) {
    if (isRefusal(error)) return { type: 'withheld', error }
    if (!isConnectionError(error)) throw error
    return { type: client.stats().received - before > CHATTER_BYTES ? 'broken' : 'withheld', error }
  }
}

/** Tries a few from all over the folder: damaged messages like to lie side by side. */
async function handsOutAnother(line: FolderLine, uid: number): Promise<boolean> {
  const { mailbox } = await line.open()
  const count = mailbox ? mailbox.exists : 0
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

function fail({ error }: { readonly error?: unknown }): never {
  throw error ?? folderChanged()
}
