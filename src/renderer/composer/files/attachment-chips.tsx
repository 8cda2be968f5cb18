import { X } from 'lucide-react'
import { fileIcon } from '../../kit/file-icon.ts'
import { FileName } from '../../kit/file-name.tsx'
import { formatBytes } from '../../kit/formats.ts'
import { IconButton } from '../../kit/icon-button.tsx'
import type { ComposeAttachment } from '../compose-draft.ts'
import { isSending, useCompose } from '../compose-store.ts'

/** The files that go with the message. */
export function AttachmentChips({ attachments }: { readonly attachments: readonly ComposeAttachment[] }) {
  return (
    // The file dialog leads back into the text: a screen reader tells here what has come.
    <div aria-live="polite" className="shrink-0">
      {attachments.length > 0 && (
        <section
          aria-label="Attached files"
          className="mx-3 mt-1 mb-2.5 flex max-h-[116px] flex-wrap gap-2 overflow-y-auto"
        >
          {attachments.map((attachment) => (
            <AttachmentChip key={attachment.id} attachment={attachment} />
          ))}
        </section>
      )}
    </div>
  )
}

function AttachmentChip({ attachment }: { readonly attachment: ComposeAttachment }) {
  const removeAttachment = useCompose(({ removeAttachment }) => removeAttachment)
  const sending = useCompose(isSending)
  const { icon: Icon, tint } = fileIcon(attachment)
  const { id, filename, size } = attachment
  return (
    <div className="flex h-11 w-60 max-w-full items-center gap-2.5 rounded-xl bg-fill pr-1 pl-3">
      <Icon aria-hidden size={20} style={{ color: tint }} className="shrink-0" />
      <span title={filename} className="min-w-0 flex-1 leading-tight">
        <FileName name={filename} className="text-sm" />
        <span className="block text-muted text-xs">{formatBytes(size)}</span>
      </span>
      <IconButton
        label={`Remove ${filename}`}
        size="sm"
        disabled={sending}
        className="text-muted"
        onClick={() => removeAttachment(id)}
      >
        <X size={15} />
      </IconButton>
    </div>
  )
}
