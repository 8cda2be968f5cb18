import type { ForwardedAttachments, OutgoingAttachment } from '../../../bridge/mail.ts'
import { isUserFacingError } from '../../../shared/user-facing-error.ts'
import { downloadSource } from '../attachment-requests.ts'
import { GONE_MESSAGE } from '../failures.ts'
import type { MailServices } from '../mail-services.ts'
import { parsers } from '../parsing/parser-pool.ts'
import { watchLine } from './watch-line.ts'

/** Fetches the files that a forward takes along. Their ids are checksums, valid wherever the message lies. */
export async function forwardedFiles(
  services: MailServices,
  forwarded: ForwardedAttachments,
  onProgress: () => void
): Promise<OutgoingAttachment[]> {
  const account = services.accounts.get(forwarded.accountId)
  const source = await watchLine(services, account, onProgress, () => sourceOf(services, forwarded))
  return parsers.read('attachments', source, forwarded.attachmentIds)
}

/** The user may have moved the message since the forward was begun, which over IMAP costs it its number. */
async function sourceOf(services: MailServices, forwarded: ForwardedAttachments): Promise<Uint8Array> {
  const { accountId, messageId, gmailMessageId } = forwarded
  try {
    return await downloadSource(services, forwarded)
  } catch (error) {
    const gone = isUserFacingError(error) && error.message === GONE_MESSAGE
    const moved = gone && messageId && !gmailMessageId && (await services.imap.findMessage(accountId, messageId))
    if (!moved) throw error
    return downloadSource(services, moved)
  }
}
