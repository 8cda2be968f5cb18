import { FOCUS_RING } from '../kit/styles.ts'

interface FoldedMessagesProps {
  readonly count: number
  readonly onUnfold: () => void
}

/** Stands for older messages that were left out. */
export function FoldedMessages({ count, onUnfold }: FoldedMessagesProps) {
  return (
    <button
      type="button"
      aria-label={`Show ${count} older messages`}
      onClick={onUnfold}
      className={`group flex w-full items-center gap-3 rounded-full border-b-0 py-2.5 before:h-px before:flex-1 before:bg-line after:h-px after:flex-1 after:bg-line ${FOCUS_RING}`}
    >
      <span className="rounded-full bg-fill px-3 py-1 font-medium text-muted text-xs transition-colors group-hover:bg-fill-strong group-hover:text-ink">
        {`${count} older messages`}
      </span>
    </button>
  )
}
