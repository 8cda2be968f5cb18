/*
 * Has the bridge open or save one attachment of a stored message, and reports a saved file or a
 * failure as a toast. Errors end here: the promise resolves either way, so a caller can't tell
 * from it whether it worked.
 */
import type { AttachmentRequest } from '../../bridge/mail.ts'
import type { AttachmentMeta } from '../../shared/mail-message.ts'
import { getBridge } from '../state/bridge.ts'
import { toastError } from '../state/toast-error.ts'
import { useUi } from '../state/ui.ts'
import type { MessageRow } from '../store/message-row.ts'

/** Opens a received file with the system, or saves it where the user says. */
export async function openAttachment(
  { accountId, folder, uid, uidValidity, gmailMessageId }: MessageRow,
  attachment: AttachmentMeta,
  action: AttachmentRequest['action']
): Promise<void> {
  try {
    const result = await getBridge().mail.openAttachment({
      accountId,
      folder,
      uid,
      uidValidity,
      ...(gmailMessageId !== undefined && { gmailMessageId }),
      attachmentId: attachment.id,
      action
    })
    if (result.status !== 'saved') return
    // Falls back to the attachment's own name when the answer has no savedAs.
    useUi.getState().pushToast({ message: `Saved ${result.savedAs || attachment.filename}` })
  } catch (error) {
    toastError(error, 'Could not open the attachment.')
  }
}
