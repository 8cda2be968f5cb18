import { Avatar } from '../kit/avatar.tsx'
import { formatReaderTime } from '../kit/formats.ts'
import { NameLine } from '../kit/name-line.tsx'
import { FOCUS_RING } from '../kit/styles.ts'
import type { MessageRow } from '../store/message-row.ts'
import { senderLine } from './sender-line.ts'

interface CollapsedMessageProps {
  readonly row: MessageRow
  readonly onExpand: () => void
}

/** A message of a conversation as one line. */
export function CollapsedMessage({ row, onExpand }: CollapsedMessageProps) {
  const { seen } = row.flags
  return (
    <button
      type="button"
      aria-expanded={false}
      onClick={onExpand}
      className={`-mx-3 flex w-[calc(100%+1.5rem)] items-center gap-3 rounded-2xl px-3 py-3 text-left transition-colors hover:bg-fill ${FOCUS_RING}`}
    >
      <Avatar address={row.from} size={40} />
      <span className="min-w-0 flex-1">
        <span className="flex items-baseline gap-3">
          <NameLine {...senderLine(row)} className={`flex-1 ${seen ? 'font-medium' : 'font-bold'}`} />
          <span className={`shrink-0 text-xs tabular-nums ${seen ? 'text-muted' : 'font-medium text-ink'}`}>
            {formatReaderTime(row.date)}
          </span>
        </span>
        <span className="block truncate text-muted text-sm">{row.snippet.trim() || '(no text)'}</span>
      </span>
    </button>
  )
}
