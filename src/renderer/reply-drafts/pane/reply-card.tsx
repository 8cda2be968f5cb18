import { PencilLine, Send } from 'lucide-react'
import { type MouseEvent, useRef } from 'react'
import { MAX_REPLY_DRAFT_CHARS } from '../../../shared/ai-limits.ts'
import { type MailAddress, sameEmail } from '../../../shared/email-address.ts'
import { shownSubject } from '../../../shared/shown-subject.ts'
import { editReplyDraft } from '../../insights/replies/reply-queue.ts'
import { hasReplyBlanks } from '../../insights/replies/reply-rules.ts'
import type { ReplyQueueEntry } from '../../insights/replies/use-reply-queue.ts'
import { Avatar } from '../../kit/avatar.tsx'
import { Badge } from '../../kit/badge.tsx'
import { reserveFocus } from '../../kit/focus-lost.ts'
import { formatListTime } from '../../kit/formats.ts'
import { displayName, formatAddress } from '../../kit/people.ts'
import { FOCUS_RING, linkButton, pillPrimary, pillTinted, quietButton } from '../../kit/styles.ts'
import { undoAtOnce } from '../../kit/undo-at-once.ts'
import { toastError } from '../../state/toast-error.ts'
import { useUi } from '../../state/ui.ts'
import { discardReplyDraft, editReplyDraftInComposer, rewriteReplyDraft, sendReplyDraft } from '../reply-actions.ts'
import { useReplyHold } from '../reply-holds.ts'
import { useSavedText } from './use-saved-text.ts'

/** Where the keyboard goes when its card does. Back at the card before, a second Enter would discard that one. */
export const QUEUE_PLACE = 'reply-queue'

interface ReplyCardProps {
  readonly reply: ReplyQueueEntry
  readonly showAccount: boolean
  readonly now: number
}

export function ReplyCard({ reply, showAccount, now }: ReplyCardProps) {
  const { laterMailId } = reply
  const { id, from, to, cc } = reply.draft
  const recipients = [...to, ...cc]
  // Whoever has an answer sent elsewhere chooses the name that goes with that address, too.
  const recipientLabel = (address: MailAddress) =>
    sameEmail(address.email, from.email) ? displayName(address) : address.email
  const hold = useReplyHold(id)
  const { text, change, flush } = useSavedText(reply.draft.text, (typed) => editReplyDraft(id, typed))
  const acting = useRef(false)

  /** Actions work on what is stored, so none starts before that is what the user sees. */
  const button = (action: (id: string) => Promise<unknown>) => ({
    disabled: hold !== undefined,
    'data-place': QUEUE_PLACE,
    async onClick({ detail: clicks, currentTarget }: MouseEvent<HTMLElement>) {
      // The second half of a double click may land on the next card, which has moved up by then.
      if (clicks > 1 || acting.current) return
      acting.current = true
      const giveFocusBack = reserveFocus(currentTarget)
      if (await flush()) await action(id).catch(toastError)
      giveFocusBack()
      acting.current = false
    }
  })

  return (
    <article
      aria-label={displayName(from)}
      className="flex flex-col gap-3 rounded-2xl border-[0.5px] border-line bg-surface p-4 shadow-soft"
    >
      <AnsweredMail reply={reply} now={now} />
      {/* Whoever clicks anywhere in it types into it. Elsewhere the letters could archive the open mail. */}
      <label className="cursor-text rounded-xl border border-transparent bg-fill transition-colors focus-within:border-accent">
        <span
          title={recipients.map(formatAddress).join(', ')}
          className="wrap-anywhere block px-3 pt-2.5 text-muted text-sm"
        >
          To <bdi>{recipients.map(recipientLabel).join(', ')}</bdi>
        </span>
        <textarea
          ref={undoAtOnce}
          aria-label={`Reply to ${displayName(from)}`}
          data-place={QUEUE_PLACE}
          data-reply={id}
          dir="auto"
          maxLength={MAX_REPLY_DRAFT_CHARS}
          disabled={hold !== undefined}
          value={text}
          onChange={({ target }) => change(target.value)}
          onBlur={flush}
          className="field-sizing-content block min-h-16 w-full select-text resize-none px-3 pt-1.5 pb-3 leading-relaxed outline-hidden disabled:opacity-60"
        />
      </label>
      {hasReplyBlanks(text) && (
        <p className="flex items-center gap-1.5 text-sm text-warning">
          <PencilLine aria-hidden size={14} className="shrink-0" />
          Fill in the [brackets] before you send.
        </p>
      )}
      {laterMailId !== undefined && (
        <button
          type="button"
          onClick={() => useUi.getState().selectMail(laterMailId)}
          className={`whitespace-normal! self-start text-left text-sm ${linkButton}`}
        >
          A later email in this conversation may change your reply.
        </button>
      )}
      {hold === 'unsettled' && (
        <p className="text-sm text-warning">This reply may have left already. Send or discard it in the composer.</p>
      )}
      <div className="flex flex-wrap items-center gap-2">
        <button type="button" {...button(sendReplyDraft)} className={pillPrimary}>
          <Send aria-hidden size={15} />
          {hold === 'sending' ? 'Sending…' : 'Send'}
        </button>
        <button type="button" {...button(editReplyDraftInComposer)} className={pillTinted}>
          Edit in composer
        </button>
        <div className="flex max-w-full flex-1 items-center justify-end">
          {showAccount && (
            <span className="mr-2 @min-[560px]:block hidden min-w-0 flex-1 truncate text-right text-muted text-sm">
              From {reply.account.email}
            </span>
          )}
          <button type="button" {...button(rewriteReplyDraft)} className={quietButton}>
            {hold === 'writing' ? 'Writing…' : 'Write again'}
          </button>
          <button type="button" {...button(discardReplyDraft)} className={quietButton}>
            Discard
          </button>
        </div>
      </div>
    </article>
  )
}

function AnsweredMail({ reply: { draft, mailId }, now }: Pick<ReplyCardProps, 'reply' | 'now'>) {
  const subject = shownSubject(draft.subject)
  const needed = draft.need === 'needed'
  return (
    <div className="flex gap-3">
      <Avatar address={draft.from} />
      <div className="min-w-0 flex-1">
        <div className="flex @max-[440px]:flex-wrap items-center gap-x-2">
          <h3 className="@max-[440px]:w-full truncate font-semibold">{displayName(draft.from)}</h3>
          <Badge tone={needed ? 'accent' : 'neutral'}>{needed ? 'Needs a reply' : 'Reply optional'}</Badge>
          <span className="ml-auto shrink-0 text-muted text-xs">{formatListTime(draft.date, now)}</span>
        </div>
        {mailId === undefined ? (
          <p dir="auto" className="truncate text-left font-medium">
            {subject}
          </p>
        ) : (
          <button
            type="button"
            title="Open the email"
            dir="auto"
            onClick={() => useUi.getState().selectMail(mailId)}
            className={`block max-w-full truncate rounded-sm font-medium hover:underline ${FOCUS_RING}`}
          >
            {subject}
          </button>
        )}
        <p dir="auto" className="line-clamp-2 text-left text-muted text-sm">
          {draft.reason || draft.snippet}
        </p>
      </div>
    </div>
  )
}
