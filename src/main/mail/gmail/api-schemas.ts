/*
 * Zod schemas that check the JSON that Gmail answers before other code reads it, with some of the
 * types inferred from them. Fields that a schema doesn't name are dropped in parsing, and several
 * lists become empty arrays when they are missing, so callers can loop over them at once. The
 * schemas for ids, history ids and page tokens also serve the cursors, whose text comes back from
 * the page.
 */
import { z } from 'zod'
import { isValidEmail } from '../../../shared/email-address.ts'

// What the API answers, as far as it is read.

const MAX_LABELS = 1000
const MAX_LISTED = 500

/** Also what may stand in a path or a request body. */
export const nativeId = z.string().regex(/^[\w-]{1,200}$/)
/**
 * Stays text, as a number would lose precision beyond 16 digits or so.
 */
export const historyIdSchema = z.string().regex(/^\d{1,100}$/)
export const pageTokenSchema = z.string().max(16_000)

const labelIdsSchema = z.array(z.string().min(1).max(200)).max(MAX_LABELS)

export const messageSchema = z.object({
  id: nativeId,
  threadId: nativeId.exactOptional(),
  labelIds: labelIdsSchema.default([]),
  historyId: historyIdSchema.exactOptional(),
  /** When Google received it, in epoch milliseconds as text. */
  internalDate: z.string().max(100).exactOptional(),
  sizeEstimate: z.number().min(0).exactOptional(),
  /** The whole message in base64url. */
  raw: z.string().exactOptional(),
  payload: z
    .object({
      headers: z
        .array(z.object({ name: z.string(), value: z.string() }))
        .max(1000)
        .exactOptional()
    })
    .exactOptional()
})
export type GmailMessage = z.infer<typeof messageSchema>

export const messageRef = z.object({ id: nativeId, threadId: nativeId.exactOptional() })

export const pageSchema = z.object({
  messages: z.array(messageRef).max(MAX_LISTED).default([]),
  nextPageToken: pageTokenSchema.exactOptional()
})

export const profileSchema = z.object({
  emailAddress: z.string().refine(isValidEmail),
  historyId: historyIdSchema
})

export const labelsSchema = z.object({
  labels: z
    .array(
      z.object({
        id: z.string().min(1).max(200),
        name: z.string().min(1).max(1000),
        type: z.enum(['system', 'user'])
      })
    )
    .max(20_000)
    .default([])
})

const messageEvents = z.array(z.object({ message: messageRef })).default([])
const labelEvents = z.array(z.object({ message: messageRef, labelIds: labelIdsSchema.exactOptional() })).default([])

/**
 * A record may fill just one of these lists; the others come out empty.
 */
const historyRecordSchema = z.object({
  messagesAdded: messageEvents,
  messagesDeleted: messageEvents,
  labelsAdded: labelEvents,
  labelsRemoved: labelEvents
})
export type HistoryRecord = z.infer<typeof historyRecordSchema>

/**
 * A page with more than 500 records fails as a whole instead of being cut, which matches the 500
 * that followHistory asks for.
 */
export const historySchema = z.object({
  historyId: historyIdSchema,
  nextPageToken: pageTokenSchema.exactOptional(),
  history: z.array(historyRecordSchema).max(MAX_LISTED).default([])
})
