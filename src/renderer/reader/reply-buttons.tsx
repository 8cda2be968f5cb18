import { Forward, type LucideIcon, Reply, ReplyAll } from 'lucide-react'
import { respondTo } from '../composer/respond-to.ts'
import { useCanReplyAll } from '../composer/use-can-reply-all.ts'
import { FOCUS_RING } from '../kit/styles.ts'
import { toastError } from '../state/toast-error.ts'
import type { MessageRow } from '../store/message-row.ts'

interface ReplyButtonsProps {
  readonly message: MessageRow
  /** The newest message of the conversation. */
  readonly replyTarget: MessageRow | undefined
}

/** Answers at hand wherever the reader has scrolled to. */
export function ReplyButtons({ message, replyTarget }: ReplyButtonsProps) {
  const canReplyAll = useCanReplyAll(replyTarget)
  const run =
    (...answer: Parameters<typeof respondTo>) =>
    () =>
      void respondTo(...answer).catch(toastError)
  return (
    <div className="pointer-events-none absolute inset-x-0 bottom-0 bg-linear-to-t from-50% from-canvas to-transparent pt-8 pb-5">
      <div className="mx-auto flex max-w-[980px] gap-2 px-8">
        <ReplyButton icon={Reply} label="Reply" onClick={run(message, 'reply')} />
        {canReplyAll && (
          <ReplyButton icon={ReplyAll} label="Reply all" onClick={run(message, 'reply', { all: true })} />
        )}
        <ReplyButton icon={Forward} label="Forward" onClick={run(message, 'forward')} />
      </div>
    </div>
  )
}

interface ReplyButtonProps {
  readonly icon: LucideIcon
  readonly label: string
  readonly onClick: () => void
}

function ReplyButton({ icon: Icon, label, onClick }: ReplyButtonProps) {
  return (
    <button
      type="button"
      onClick={onClick}
      className={`pointer-events-auto flex h-10 items-center gap-2 rounded-full border-[0.5px] border-line bg-surface px-4 font-medium text-ink-secondary shadow-soft transition-colors hover:text-ink ${FOCUS_RING}`}
    >
      <Icon aria-hidden size={17} />
      {label}
    </button>
  )
}
