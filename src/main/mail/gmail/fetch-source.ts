/*
 * Reads a message's metadata first, so that one whose estimate exceeds maxBytes fails before its
 * source is requested. A missing estimate counts as 0, which is why readSource gets the limit as
 * well.
 */
import type { MessageReference } from '../../../bridge/mail.ts'
import { UserFacingError } from '../../../shared/user-facing-error.ts'
import { sourceTooLargeMessage } from '../failures.ts'
import type { GmailSession } from './gmail-session.ts'
import { readMetadata, readSource } from './read-message.ts'

/** Downloads one whole message. Its id names it wherever it lies by now. */
export async function fetchSource(
  session: GmailSession,
  { gmailMessageId = '' }: MessageReference,
  maxBytes: number
): Promise<Uint8Array> {
  const { sizeEstimate = 0 } = await readMetadata(session, gmailMessageId)
  if (sizeEstimate > maxBytes) throw new UserFacingError(sourceTooLargeMessage(maxBytes))
  return readSource(session, gmailMessageId, maxBytes)
}
