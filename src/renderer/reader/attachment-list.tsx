import { Download } from 'lucide-react'
import { useState } from 'react'
import type { AttachmentRequest } from '../../bridge/mail.ts'
import type { AttachmentMeta, MailMessage } from '../../shared/mail-message.ts'
import { fileIcon } from '../kit/file-icon.ts'
import { FileName } from '../kit/file-name.tsx'
import { formatBytes } from '../kit/formats.ts'
import { IconButton } from '../kit/icon-button.tsx'
import { Spinner } from '../kit/spinner.tsx'
import { FOCUS_RING } from '../kit/styles.ts'
import { visibleAttachments } from '../kit/visible-attachments.ts'
import { openAttachment } from '../sync/open-attachment.ts'

type Action = AttachmentRequest['action']

/** The files of a message. One at a time is fetched. */
export function AttachmentList({ message }: { readonly message: MailMessage }) {
  const [running, setRunning] = useState<{ readonly id: string; readonly action: Action } | null>(null)
  const attachments = visibleAttachments(message)
  if (attachments.length === 0) return null
  const run = (attachment: AttachmentMeta, action: Action) => {
    setRunning({ id: attachment.id, action })
    void openAttachment(message, attachment, action).finally(() => setRunning(null))
  }
  return (
    <section aria-label="Attachments" className="flex flex-wrap gap-2">
      {attachments.map((attachment) => (
        <AttachmentTile
          key={attachment.id}
          attachment={attachment}
          running={running?.id === attachment.id ? running.action : null}
          disabled={running !== null}
          onOpen={(action) => run(attachment, action)}
        />
      ))}
    </section>
  )
}

interface AttachmentTileProps {
  readonly attachment: AttachmentMeta
  readonly running: Action | null
  readonly disabled: boolean
  readonly onOpen: (action: Action) => void
}

function AttachmentTile({ attachment, running, disabled, onOpen }: AttachmentTileProps) {
  const { filename, size } = attachment
  const { icon: Icon, tint } = fileIcon(attachment)
  return (
    <div className="flex h-14 w-[264px] max-w-full items-center rounded-2xl border-[0.5px] border-line bg-surface pr-2">
      <button
        type="button"
        title={`Preview ${filename}`}
        disabled={disabled}
        // A file that comes at once would open twice for a double click.
        onClick={({ detail: clicks }) => clicks > 1 || onOpen('preview')}
        className={`flex h-full min-w-0 flex-1 items-center gap-2.5 rounded-2xl pr-1 pl-3 text-left transition-colors enabled:hover:bg-fill disabled:opacity-60 ${FOCUS_RING}`}
      >
        {running === 'preview' ? (
          <Spinner size={22} className="text-muted" />
        ) : (
          <Icon aria-hidden size={22} strokeWidth={1.6} color={tint} className="shrink-0" />
        )}
        <span className="min-w-0 flex-1">
          <FileName name={filename} className="font-medium text-sm" />
          <span className="block text-muted text-xs">{formatBytes(size)}</span>
        </span>
      </button>
      <IconButton label={`Save ${filename}`} size="sm" disabled={disabled} onClick={() => onOpen('save')}>
        {running === 'save' ? <Spinner size={16} /> : <Download size={16} />}
      </IconButton>
    </div>
  )
}
