import type { AttachmentMeta } from '../../shared/mail-message.ts'

/** The files of a mail as a user counts them: not the pictures that stand in its text. */
export function visibleAttachments(mail: {
  readonly attachments: readonly AttachmentMeta[]
}): readonly AttachmentMeta[] {
  return mail.attachments.filter(
    ({ inline, cid, contentType }) => !(inline && cid && contentType.toLowerCase().startsWith('image/'))
  )
}
