import { Paperclip, Pin, Star } from 'lucide-react'
import { type MouseEvent, memo } from 'react'
import { shownSubject } from '../../shared/shown-subject.ts'
import { useAiSummary } from '../insights/digests/ai-summaries.ts'
import { Avatar } from '../kit/avatar.tsx'
import { formatListTime } from '../kit/formats.ts'
import { SparkleIcon } from '../kit/icons.tsx'
import { CheckMark } from '../kit/marks.tsx'
import { listCounterpart } from '../kit/people.ts'
import { INNER_FOCUS_RING } from '../kit/styles.ts'
import { type ListRow, rowHasFiles } from '../mailbox/conversations.ts'
import { useNow } from '../state/clock.ts'
import { PointedRow } from './row-actions.tsx'
import { type RowConversation, useRowConversation } from './row-conversation.ts'

export interface RowProps {
  readonly message: ListRow
  /** It is the open mail. */
  readonly selected: boolean
  /** The Tab key stops at this row, and the arrow keys go on from it. */
  readonly tabStop?: boolean
  readonly menuOpen?: boolean
  /** The list shows what the user wrote. */
  readonly outgoing?: boolean
  readonly checked?: boolean
  readonly selectMode?: boolean
  readonly onSelect: (id: string, keys: { readonly shift: boolean; readonly toggle: boolean }) => void
}

interface MailRowProps extends RowProps {
  /** One line, where there is room for it. */
  readonly wide?: boolean
}

/** A mail or conversation in the list. */
export const MailRow = memo(function MailRow({ wide = false, ...props }: MailRowProps) {
  const { message, selectMode = false, outgoing = false } = props
  const conversation = useRowConversation(message, outgoing)
  const Layout = wide ? OneLine : TwoLines
  return (
    <PointedRow
      row={message}
      withStar={wide}
      place={wide ? 'top-2 right-2' : 'top-0.5 right-2'}
      disabled={selectMode}
      className={rowTint(props)}
    >
      <button
        {...rowAttributes(props)}
        title={wide ? conversation.subject || undefined : undefined}
        className={`flex w-full items-center gap-3 rounded-2xl pr-3 pl-5 text-left ${INNER_FOCUS_RING} ${wide ? 'h-12' : 'py-2.5'}`}
      >
        <Layout {...props} conversation={conversation} />
      </button>
    </PointedRow>
  )
})

export function rowTint({ checked, selected, menuOpen }: RowProps): string {
  if (checked) return 'bg-accent-soft'
  if (selected) return 'bg-fill-strong'
  return menuOpen ? 'bg-fill' : 'hover:bg-fill'
}

/** What other code finds a row by, and how it answers a click. */
export function rowAttributes({
  message,
  selected,
  tabStop = false,
  menuOpen,
  checked = false,
  selectMode,
  onSelect
}: RowProps) {
  return {
    type: 'button',
    tabIndex: tabStop ? 0 : -1,
    'data-testid': 'mail-row',
    'data-mail-row': true,
    'data-mail-id': message.id,
    'data-unread': !message.flags.seen,
    'data-checked': checked || undefined,
    'data-menu-open': menuOpen || undefined,
    'aria-current': selected ? 'true' : undefined,
    'aria-pressed': selectMode ? checked : undefined,
    onMouseDown: keepTextSelection,
    onClick: ({ shiftKey, metaKey, ctrlKey }: MouseEvent) =>
      onSelect(message.id, { shift: shiftKey, toggle: metaKey || ctrlKey })
  } as const
}

/** A press with Shift would select the text of all rows between. */
function keepTextSelection(event: MouseEvent<HTMLElement>): void {
  if (!event.shiftKey) return
  event.preventDefault()
  event.currentTarget.focus()
}

interface LayoutProps extends RowProps {
  readonly conversation: RowConversation
}

function TwoLines({ message, conversation, checked = false, selectMode, outgoing = false }: LayoutProps) {
  const { seen } = message.flags
  return (
    <>
      {selectMode ? <CheckMark checked={checked} /> : !seen && <UnreadDot className="top-[1.35rem]" />}
      <Avatar address={listCounterpart(message, outgoing).address} />
      <span className="min-w-0 flex-1">
        <span className="flex items-center gap-1.5">
          <RowNames {...conversation} seen={seen} />
          <Flags row={message} />
          <Time date={message.date} />
        </span>
        <span className="flex items-end gap-2">
          <span
            dir="auto"
            className={`line-clamp-2 min-w-0 flex-1 break-words leading-snug ${seen ? 'text-muted' : 'font-medium'}`}
          >
            {shownSubject(conversation.subject)}
          </span>
          {rowHasFiles(message) && <FilesMark />}
        </span>
      </span>
    </>
  )
}

function OneLine({ message, conversation, checked = false, selectMode, outgoing = false }: LayoutProps) {
  const { seen } = message.flags
  const summary = useAiSummary(message.id)?.[0]
  return (
    <>
      {selectMode ? <CheckMark checked={checked} /> : !seen && <UnreadDot className="top-5" />}
      <Avatar address={listCounterpart(message, outgoing).address} size={28} />
      <span className="flex w-[184px] shrink-0">
        <RowNames {...conversation} seen={seen} />
      </span>
      <span dir="auto" className={`min-w-0 flex-1 truncate ${seen ? 'text-muted' : 'font-medium'}`}>
        {summary === undefined ? shownSubject(conversation.subject) : <SummaryLine text={summary} />}
      </span>
      <Flags row={message} />
      {rowHasFiles(message) && <FilesMark />}
      <span className="w-[72px] shrink-0 text-right">
        <Time date={message.date} />
      </span>
    </>
  )
}

/** The sparkle tells the AI's words from the sender's. */
export function SummaryLine({ text }: { readonly text: string }) {
  return (
    <>
      <span className="me-1.5 inline-block align-[-1px] text-accent">
        <SparkleIcon size={12} />
      </span>
      {text}
    </>
  )
}

export function UnreadDot({ className }: { readonly className: string }) {
  return (
    <span
      role="img"
      aria-label="Unread"
      className={`absolute left-1.5 size-2 rounded-full bg-accent forced-colors:bg-[CanvasText] ${className}`}
    />
  )
}

export function RowNames({ label, count, seen }: RowConversation & { readonly seen: boolean }) {
  return (
    <span className="flex min-w-0 flex-1 items-baseline gap-1.5">
      <span className={`truncate ${seen ? 'text-ink-secondary' : 'font-semibold'}`}>{label}</span>
      {count > 1 && <span className="shrink-0 text-muted text-xs tabular-nums">{count}</span>}
    </span>
  )
}

export function Flags({ row: { pinnedAt, flags } }: { readonly row: ListRow }) {
  return (
    <>
      {pinnedAt !== undefined && <Pin role="img" aria-label="Pinned" size={13} className="shrink-0 text-muted" />}
      {flags.flagged && (
        <Star role="img" aria-label="Starred" size={13} className="shrink-0 text-warning" fill="currentColor" />
      )}
    </>
  )
}

export function FilesMark() {
  return <Paperclip role="img" aria-label="Has attachments" size={14} className="mb-0.5 shrink-0 text-muted" />
}

export function Time({ date }: { readonly date: number }) {
  useNow()
  return <span className="shrink-0 text-muted text-xs tabular-nums">{formatListTime(date)}</span>
}
