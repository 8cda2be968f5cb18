/*
 * Draws a mail of the chat as a card with its subject, sender, gist and links. It works from the
 * copy that the chat keeps, so it needs no lookup and can show a mail that has left the mailbox;
 * only opening the mail goes by its id. The remove button is there only when the caller passes
 * onRemove.
 */
import { X } from 'lucide-react'
import { Avatar } from '../kit/avatar.tsx'
import { formatReaderTime } from '../kit/formats.ts'
import { IconButton } from '../kit/icon-button.tsx'
import { displayName } from '../kit/people.ts'
import { FOCUS_RING } from '../kit/styles.ts'
import { SummaryLinks } from '../mail-actions/summary-links.tsx'
import { subjectOf } from '../mailbox/lookup/lookup-words.ts'
import type { ChatMail } from '../store/assistant-chat.ts'
import { cap } from './chat.ts'
import { openMailFromChat } from './open-assistant.ts'

const MAX_GIST_CHARS = 320

/** A mail that goes with a question; until that is asked, it can be taken away again. */
export function ChatMailCard({ mail, onRemove }: { readonly mail: ChatMail; readonly onRemove?: () => void }) {
  // attachmentOf leaves the summary out when it has no lines, so ?? falls through to the mail's
  // text. That text is put on one line and shortened to 320 characters, while a summary is shown
  // whole. With neither, the gist is empty and no paragraph is drawn.
  const gist = mail.summary?.join(' ') ?? cap(mail.text, MAX_GIST_CHARS)
  return (
    <div className="flex flex-col gap-2 rounded-[20px] border-[0.5px] border-line bg-surface p-4">
      <div className="flex items-start gap-2">
        <button
          type="button"
          title="Open this email"
          onClick={() => void openMailFromChat(mail.mailId)}
          className={`group flex min-w-0 flex-1 flex-col gap-1.5 rounded-sm text-left ${FOCUS_RING}`}
        >
          <span className="wrap-anywhere line-clamp-2 font-semibold group-hover:underline">{subjectOf(mail)}</span>
          <span className="flex max-w-full items-center gap-2 text-muted text-sm">
            <Avatar address={mail.from} size={22} />
            <span className="flex min-w-0">
              <span className="truncate">{displayName(mail.from)}</span>
              <span className="whitespace-pre">{` · ${formatReaderTime(mail.date)}`}</span>
            </span>
          </span>
        </button>
        {onRemove && (
          <IconButton label="Remove this email" size="sm" className="-mt-1.5 -mr-1.5" onClick={onRemove}>
            <X size={15} />
          </IconButton>
        )}
      </div>
      {gist !== '' && (
        <p dir="auto" className="wrap-anywhere select-text text-ink-secondary leading-relaxed">
          {gist}
        </p>
      )}
      {mail.links.length > 0 && <SummaryLinks links={mail.links} />}
    </div>
  )
}
