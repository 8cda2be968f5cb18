import { MailOpen, Star, Trash2 } from 'lucide-react'
import { type ReactNode, useState } from 'react'
import { UnreadIcon } from '../kit/marks.tsx'
import type { ListRow } from '../mailbox/conversations.ts'
import { toastError } from '../state/toast-error.ts'
import { moveOutOfList, setConversationsSeen, toggleConversationStar } from '../sync/conversation-actions.ts'

interface PointedRowProps {
  readonly row: ListRow
  readonly withStar: boolean
  /** Where in the row the actions stand. */
  readonly place: string
  readonly disabled: boolean
  readonly className: string
  readonly children: ReactNode
}

/**
 * A row that offers its actions to the pointer over it; the keyboard has its own keys for them. Other rows don't
 * have the buttons at all: with them a row would take twice the time to draw.
 */
export function PointedRow({ row, withStar, place, disabled, className, children }: PointedRowProps) {
  const [pointed, setPointed] = useState(false)
  return (
    <div
      className={`relative rounded-2xl ${className}`}
      onPointerEnter={() => setPointed(true)}
      onPointerLeave={() => setPointed(false)}
    >
      {children}
      {pointed && !disabled && (
        <div className={`absolute flex rounded-full bg-surface shadow-soft ${place}`}>
          <RowActions row={row} withStar={withStar} />
        </div>
      )}
    </div>
  )
}

function RowActions({ row, withStar }: Pick<PointedRowProps, 'row' | 'withStar'>) {
  const { seen, flagged } = row.flags
  return (
    <>
      {withStar && (
        <Action label={flagged ? 'Unstar (S)' : 'Star (S)'} run={() => toggleConversationStar(row)}>
          <Star size={17} strokeWidth={1.8} fill={flagged ? 'currentColor' : 'none'} />
        </Action>
      )}
      <Action label="Delete (#)" run={() => moveOutOfList(row, 'trash')}>
        <Trash2 size={17} strokeWidth={1.8} />
      </Action>
      <Action label={seen ? 'Mark as unread (U)' : 'Mark as read'} run={() => setConversationsSeen([row], !seen)}>
        {seen ? <UnreadIcon size={17} /> : <MailOpen size={17} strokeWidth={1.8} />}
      </Action>
    </>
  )
}

interface ActionProps {
  readonly label: string
  readonly run: () => Promise<unknown>
  readonly children: ReactNode
}

function Action({ label, run, children }: ActionProps) {
  return (
    <button
      type="button"
      tabIndex={-1}
      aria-label={label}
      title={label}
      onClick={(event) => {
        event.stopPropagation()
        run().catch(toastError)
      }}
      className="grid size-8 place-items-center rounded-full text-muted transition-colors hover:bg-fill-strong hover:text-ink"
    >
      {children}
    </button>
  )
}
