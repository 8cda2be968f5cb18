import { useCanReplyAll } from '../composer/use-can-reply-all.ts'
import { FOCUS_RING } from '../kit/styles.ts'
import { forward, reply, replyAll } from '../mail-actions/answer.ts'
import type { MailAction } from '../mail-actions/mail-action.ts'
import { toastError } from '../state/toast-error.ts'
import type { MessageRow } from '../store/message-row.ts'
import { unseenAnswers } from './auto-mark-read.ts'

interface ReplyButtonsProps {
  readonly message: MessageRow
  /** The message that is answered. */
  readonly replyTarget: MessageRow | undefined
}

/** Answers at hand wherever the reader has scrolled to. */
export function ReplyButtons({ message, replyTarget }: ReplyButtonsProps) {
  const canReplyAll = useCanReplyAll(replyTarget)
  return (
    <div className="pointer-events-none absolute inset-x-0 bottom-0 bg-linear-to-t from-50% from-canvas to-transparent pt-8 pb-5">
      <div className="mx-auto flex max-w-[980px] gap-2 px-8">
        <ReplyButton action={reply} message={message} />
        {canReplyAll && <ReplyButton action={replyAll} message={message} />}
        <ReplyButton action={forward} message={message} />
      </div>
    </div>
  )
}

interface ReplyButtonProps {
  readonly action: MailAction
  readonly message: MessageRow
}

function ReplyButton({ action, message }: ReplyButtonProps) {
  return (
    <button
      type="button"
      onClick={() => void action.onMail(message, unseenAnswers()).catch(toastError)}
      className={`pointer-events-auto flex h-10 items-center gap-2 rounded-full border-[0.5px] border-line bg-surface px-4 font-medium text-ink-secondary shadow-soft transition-colors hover:text-ink ${FOCUS_RING}`}
    >
      <action.icon size={17} />
      {action.label}
    </button>
  )
}
