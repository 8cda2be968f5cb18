import type { MessageReference } from '../../../bridge/mail.ts'
import { gmailFolderContains } from '../../../shared/gmail-labels.ts'
import { UserFacingError } from '../../../shared/user-facing-error.ts'
import { GONE_MESSAGE, sourceTooLargeMessage } from '../failures.ts'
import type { GmailSession } from './gmail-session.ts'
import { readMetadata, readSource } from './read-message.ts'

/** Downloads one whole message. */
export async function fetchSource(
  session: GmailSession,
  { folder, gmailMessageId = '' }: MessageReference,
  maxBytes: number
): Promise<Uint8Array> {
  const { labelIds, sizeEstimate = 0 } = await readMetadata(session, gmailMessageId)
  if (!gmailFolderContains(folder, labelIds)) throw new UserFacingError(GONE_MESSAGE)
  if (sizeEstimate > maxBytes) throw new UserFacingError(sourceTooLargeMessage(maxBytes))
  return readSource(session, gmailMessageId, maxBytes)
}
