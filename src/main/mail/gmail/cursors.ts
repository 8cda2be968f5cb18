import { z } from 'zod'
import { UserFacingError } from '../../../shared/user-facing-error.ts'
import { historyIdSchema, nativeId, pageTokenSchema } from './api-schemas.ts'

// Where a sync or a walk into older mail stands. The page keeps cursors as text that it doesn't understand.

const MAX_CURSOR_CHARS = 262_144

const target = { v: z.literal(1), accountId: z.string().min(1).max(500), folder: z.string().min(1).max(1000) }
const changedIds = z.array(nativeId).max(10_000).default([])

/**
 * Cursors of earlier versions may also tell how far they had come in the history after `historyId`. That is left
 * unread: the history is read again from there, which does no harm.
 */
export const historyCursorSchema = z.object({
  ...target,
  historyId: historyIdSchema,
  /** New mail up to that point that is yet to be downloaded, the newest first. */
  arrivedIds: changedIds,
  /** The same for mail that its labels may have brought into the folder. */
  refiledIds: changedIds
})
export type HistoryCursor = z.infer<typeof historyCursorSchema>

export const pageCursorSchema = z.object({
  ...target,
  since: z.number().exactOptional(),
  before: z.number().exactOptional(),
  pageToken: pageTokenSchema.exactOptional(),
  pendingIds: z.array(nativeId).max(500).default([])
})
export type PageCursor = z.infer<typeof pageCursorSchema>

type CursorKind = 'history' | 'page'

export function encodeCursor(kind: CursorKind, record: HistoryCursor | PageCursor): string {
  const text = `gmail-${kind}:${Buffer.from(JSON.stringify(record)).toString('base64url')}`
  if (text.length <= MAX_CURSOR_CHARS) return text
  throw new UserFacingError('Too many mail changes arrived at once. Refresh mail again.')
}

/** The cursor in the text, or nothing when it isn't one of ours. */
export function decodeCursor<Cursor>(
  kind: CursorKind,
  text: string | undefined,
  schema: z.ZodType<Cursor>
): Cursor | undefined {
  const prefix = `gmail-${kind}:`
  if (!text?.startsWith(prefix) || text.length > MAX_CURSOR_CHARS) return undefined
  const encoded = text.slice(prefix.length)
  if (!/^[\w-]+$/.test(encoded)) return undefined
  try {
    return schema.safeParse(JSON.parse(Buffer.from(encoded, 'base64url').toString('utf8'))).data
  } catch {
    return undefined
  }
}
