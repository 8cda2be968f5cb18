import type { AttachmentMeta } from '../../shared/mail-message.ts'

/** The files of a mail as a user counts them: not the pictures that stand in its text. */
export function visibleAttachments(mail: {
  readonly attachments: readonly AttachmentMeta[]
}): readonly AttachmentMeta[] {
  return mail.attachments.filter(isVisibleAttachment)
}

export function isVisibleAttachment({ inline, cid, contentType }: AttachmentMeta): boolean {
  return !(inline && cid && contentType.toLowerCase().startsWith('image/'))
}
