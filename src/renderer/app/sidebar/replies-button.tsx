/*
 * Shows an icon button with a count badge that switches to the replies view. The badge is hidden
 * from screen readers because the button's label already says the number in words.
 */
import { Reply } from 'lucide-react'
import { useReplyQueueCount } from '../../insights/replies/use-reply-queue.ts'
import { formatCount } from '../../kit/formats.ts'
import { IconButton } from '../../kit/icon-button.tsx'
import { useUi } from '../../state/ui.ts'

/** The rail's way to the waiting replies, while there are any. */
export function RepliesButton() {
  const count = useReplyQueueCount()
  const active = useUi(({ view }) => view.kind === 'replies')
  // Must stay below both hooks: React needs them called in the same order on every render, also
  // when nothing is waiting.
  if (count === 0) return null
  return (
    <div className="relative">
      <IconButton
        label={count === 1 ? '1 reply draft waiting' : `${count} reply drafts waiting`}
        size="lg"
        glass
        active={active}
        onClick={() => useUi.getState().setView({ kind: 'replies' })}
      >
        <Reply size={19} strokeWidth={1.8} />
      </IconButton>
      <span
        aria-hidden
        className="pointer-events-none absolute -top-1 -right-1 grid h-[18px] min-w-[18px] place-items-center rounded-full bg-accent px-1 font-semibold text-[11px] text-white ring-2 ring-surface"
      >
        {formatCount(count)}
      </span>
    </div>
  )
}
