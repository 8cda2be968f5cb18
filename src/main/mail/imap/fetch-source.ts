import type { MessageReference } from '../../../bridge/mail.ts'
import { UserFacingError } from '../../../shared/user-facing-error.ts'
import { GONE_MESSAGE, sourceTooLargeMessage } from '../failures.ts'
import { CANCELLED_MESSAGE } from './imap-errors.ts'
import { assertSameNumbering, type ImapSession, withFolder } from './imap-session.ts'

/** Above this, hanging up and signing in again is quicker than waiting for the rest. */
const CLOSE_ON_CANCEL_BYTES = 5 * 1024 * 1024

/** Downloads one whole message. */
export async function fetchSource(
  session: ImapSession,
  { folder, uid, uidValidity }: MessageReference,
  maxBytes: number,
  signal?: AbortSignal
): Promise<Uint8Array> {
  const { client } = session
  const hangUp = () => client.close()
  try {
    return await withFolder(session, folder, async (mailbox) => {
      assertNotCancelled(signal)
      assertSameNumbering(mailbox, uidValidity)
      const listed = await client.fetchOne(uid, { size: true }, { uid: true })
      if (!listed) throw new UserFacingError(GONE_MESSAGE)
      const { size = 0 } = listed
      if (size > maxBytes) throw new UserFacingError(sourceTooLargeMessage(maxBytes))

      assertNotCancelled(signal)
      if (size > CLOSE_ON_CANCEL_BYTES) signal?.addEventListener('abort', hangUp, { once: true })
      const item = await client.fetchOne(uid, { source: true }, { uid: true })
      const source = item ? item.source : undefined
      if (!source) throw new UserFacingError(GONE_MESSAGE)
      return source
    })
  } catch (error) {
    // Reported as such, it is not taken for a lost connection, on which the download would start again.
    assertNotCancelled(signal)
    throw error
  } finally {
    signal?.removeEventListener('abort', hangUp)
  }
}

export function assertNotCancelled(signal: AbortSignal | undefined): void {
  if (signal?.aborted) throw new UserFacingError(CANCELLED_MESSAGE)
}
