import { UserFacingError } from '../../../shared/user-facing-error.ts'
import { type GmailMessage, messageSchema } from './api-schemas.ts'
import { isHttpError } from './gmail-errors.ts'
import { type GmailSession, messagePath } from './gmail-session.ts'

const METADATA_QUERY = new URLSearchParams({
  format: 'metadata',
  metadataHeaders: 'Date',
  fields: 'id,threadId,labelIds,internalDate,sizeEstimate,payload(headers)'
})

/** The JSON around a message's source. */
const ENVELOPE_BYTES = 1024 * 1024

/** Failures of a message that come again however often it is read. */
export const SOURCE_TOO_LARGE_MESSAGE = 'This message is too large to open here.'
export const NO_SOURCE_MESSAGE = 'This Gmail message could not be downloaded. Refresh and try again.'

/** All that is known of a message but its contents. */
export async function readMetadata(session: GmailSession, id: string): Promise<GmailMessage> {
  const message = await session.get(messageSchema, `${messagePath(id)}?${METADATA_QUERY}`)
  if (message.id === id) return message
  throw new UserFacingError('Google returned a different message. Refresh and try again.')
}

/** The message as it was sent, at most `maxBytes` of it. */
export async function readSource(session: GmailSession, id: string, maxBytes: number): Promise<Uint8Array> {
  const message = await session.get(messageSchema, `${messagePath(id)}?format=raw&fields=id,raw`, {
    maxBytes: Math.ceil((maxBytes * 4) / 3) + ENVELOPE_BYTES
  })
  if (message.id !== id || !message.raw || !/^[\w\-=\r\n]*$/.test(message.raw)) {
    throw new UserFacingError(NO_SOURCE_MESSAGE)
  }
  const source = Buffer.from(message.raw, 'base64url')
  if (source.byteLength > maxBytes) throw new UserFacingError(SOURCE_TOO_LARGE_MESSAGE)
  return source
}

/** Null in place of a message that was deleted meanwhile. */
export async function unlessGone<Result>(reading: Promise<Result>): Promise<Result | null> {
  try {
    return await reading
  } catch (error) {
    if (isHttpError(error, 404)) return null
    throw error
  }
}
