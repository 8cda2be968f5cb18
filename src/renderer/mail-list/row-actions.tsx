import { type ReactNode, useState } from 'react'
import { draftReply } from '../mail-actions/draft-reply.ts'
import { labelWithKey, type MailAction } from '../mail-actions/mail-action.ts'
import { trash } from '../mail-actions/move.ts'
import { readActionFor } from '../mail-actions/read-mark.ts'
import { star } from '../mail-actions/star.ts'
import type { ListRow } from '../mailbox/conversations.ts'
import { toastError } from '../state/toast-error.ts'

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
 * have the buttons at all: with them a row would take twice the time to draw. When what was under the pointer is
 * gone, React tells neither of its leaving a row nor of its entering the next.
 */
export function PointedRow({ row, withStar, place, disabled, className, children }: PointedRowProps) {
  const [pointed, setPointed] = useState(false)
  return (
    <div
      className={`group relative rounded-2xl ${className}`}
      onPointerOver={() => setPointed(true)}
      onPointerLeave={() => setPointed(false)}
    >
      {children}
      {pointed && !disabled && (
        <div className={`absolute hidden rounded-full bg-surface shadow-soft group-hover:flex ${place}`}>
          <RowActions row={row} withStar={withStar} />
        </div>
      )}
    </div>
  )
}

function RowActions({ row, withStar }: Pick<PointedRowProps, 'row' | 'withStar'>) {
  return (
    <>
      {withStar &&
        (row.flags.flagged ? (
          <Action row={row} action={{ ...star, label: 'Unstar' }}>
            <star.icon size={17} strokeWidth={1.8} fill="currentColor" />
          </Action>
        ) : (
          <Action row={row} action={star} />
        ))}
      <Action row={row} action={draftReply} />
      <Action row={row} action={trash} />
      <Action row={row} action={readActionFor([row])} />
    </>
  )
}

interface ActionProps {
  readonly row: ListRow
  readonly action: MailAction
  /** In place of the action's icon. */
  readonly children?: ReactNode
}

function Action({ row, action, children }: ActionProps) {
  const label = labelWithKey(action)
  return (
    <button
      type="button"
      tabIndex={-1}
      aria-label={label}
      title={label}
      onClick={(event) => {
        event.stopPropagation()
        action.onMail(row).catch(toastError)
      }}
      className="grid size-8 place-items-center rounded-full text-muted transition-colors hover:bg-fill-strong hover:text-ink"
    >
      {children ?? <action.icon size={17} strokeWidth={1.8} />}
    </button>
  )
}
