import { useVirtualizer } from '@tanstack/react-virtual'
import { type RefObject, useMemo, useRef, useState } from 'react'
import type { ListRow } from '../mailbox/conversations.ts'
import type { InboxActivity } from '../mailbox/inbox-activity.ts'
import { useUi } from '../state/ui.ts'
import { InboxReminder } from './inbox-reminder.tsx'
import { estimateSize, haveSameKeys, type ListLine, type ListLines, type ListVariant, listLines } from './list-lines.ts'
import { MailCard } from './mail-card.tsx'
import { MailContextMenu } from './mail-context-menu.tsx'
import { MailRow } from './mail-row.tsx'
import { type ListVirtualizer, useKeepInView, useScrollAnchor } from './scroll-anchor.ts'

/** Lines drawn beyond each end of the view. */
const OVERSCAN = 10

const MAIL_SPACING: Readonly<Record<ListVariant, string>> = { row: 'pb-0.5', line: 'pb-0.5', card: 'px-1 pb-2' }

interface VirtualMailListProps {
  readonly messages: readonly ListRow[]
  readonly variant: ListVariant
  readonly outgoing: boolean
  readonly activity: readonly InboxActivity[]
  readonly scrollArea: RefObject<HTMLDivElement | null>
}

/** A list of any length, of which only what can be seen is drawn. */
export function VirtualMailList({ messages, variant, outgoing, activity, scrollArea }: VirtualMailListProps) {
  const selectedMailId = useUi(({ selectedMailId }) => selectedMailId)
  const checked = useUi(({ checked }) => checked)
  const [menuMailId, setMenuMailId] = useState<string | null>(null)
  const { menuMail, menuTargets } = useMenuTargets(messages, checked.ids, menuMailId)
  // A row that leaves takes its menu along, and an undo brings back only the row.
  if (menuMailId !== null && !menuMail) setMenuMailId(null)

  const lines = useMemo(() => listLines(messages, activity), [messages, activity])
  const getItemKey = useItemKey(lines)
  const list = useVirtualizer<HTMLDivElement, Element>({
    count: lines.count,
    getScrollElement: () => scrollArea.current,
    estimateSize: (index) => estimateSize(lines.kindAt(index), variant),
    getItemKey,
    overscan: OVERSCAN
  })
  // A drawing can be under way while the one before it is on the screen and measured. The lines there know their key,
  // but not yet their new place, and would tell their height as their neighbour's.
  list.indexFromElement = (element) => {
    const index = Number(element.getAttribute('data-index'))
    const key = element.getAttribute('data-key') ?? ''
    return lines.itemKey(index) === key ? index : lines.indexOf(key)
  }
  const items = list.getVirtualItems()
  const tabStop = useTabStop(list, lines)
  useScrollAnchor(list, lines, variant, scrollArea)
  useKeepInView(list, lines, selectedMailId, checked.focusId, variant)

  return (
    <MailContextMenu message={menuMail} targets={menuTargets} onTarget={setMenuMailId}>
      <div className="relative w-full" style={{ height: list.getTotalSize() }}>
        {items.map(({ index, key, start }) => {
          const line = lines.at(index)
          return (
            <div
              key={key}
              ref={list.measureElement}
              data-index={index}
              data-key={key}
              className={`absolute top-0 left-0 w-full ${line?.kind === 'mail' ? MAIL_SPACING[variant] : ''}`}
              style={{ transform: `translateY(${start}px)` }}
            >
              {line && (
                <LineContent
                  line={line}
                  variant={variant}
                  outgoing={outgoing}
                  selectedMailId={selectedMailId}
                  tabStop={line.key === tabStop}
                  menuMailId={menuMailId}
                  checkedIds={checked.ids}
                />
              )}
            </div>
          )
        })}
      </div>
    </MailContextMenu>
  )
}

/** The same function while the same lines come: another one has all of them measured again. */
function useItemKey(lines: ListLines): (index: number) => string | number {
  const measured = useRef(lines)
  return useMemo(() => {
    if (!haveSameKeys(measured.current, lines)) measured.current = lines
    return measured.current.itemKey
  }, [lines])
}

interface LineContentProps {
  readonly line: ListLine
  readonly variant: ListVariant
  readonly outgoing: boolean
  readonly selectedMailId: string | null
  readonly tabStop: boolean
  readonly menuMailId: string | null
  readonly checkedIds: ReadonlySet<string>
}

function LineContent({ line, variant, outgoing, selectedMailId, tabStop, menuMailId, checkedIds }: LineContentProps) {
  if (line.kind === 'reminder') return <InboxReminder activity={line.activity} />
  if (line.kind === 'header') {
    return <h2 className="px-5 pt-4 pb-1.5 font-semibold text-muted text-xs leading-5">{line.group}</h2>
  }
  const { message } = line
  const row = {
    message,
    outgoing,
    selected: message.id === selectedMailId,
    tabStop,
    menuOpen: message.id === menuMailId,
    checked: checkedIds.has(message.id),
    selectMode: checkedIds.size > 0,
    onSelect: useUi.getState().clickMail
  }
  return variant === 'card' ? <MailCard {...row} /> : <MailRow {...row} wide={variant === 'line'} />
}

/** A checked row's menu acts on all checked rows, any other's on that row alone. */
function useMenuTargets(messages: readonly ListRow[], checkedIds: ReadonlySet<string>, menuMailId: string | null) {
  return useMemo(() => {
    const menuMail = menuMailId === null ? undefined : messages.find(({ id }) => id === menuMailId)
    if (!menuMail) return { menuMail, menuTargets: [] }
    const menuTargets = checkedIds.has(menuMail.id) ? messages.filter(({ id }) => checkedIds.has(id)) : [menuMail]
    return { menuMail, menuTargets }
  }, [messages, checkedIds, menuMailId])
}

/**
 * The one row that the Tab key reaches, or whoever has no mouse would go through the whole mailbox to get to the
 * reader: the mail that was opened last, else the first in view.
 */
function useTabStop(list: ListVirtualizer, lines: ListLines) {
  const cursorMailId = useUi(({ cursorMailId }) => cursorMailId)
  const rows = list.getVirtualItems().filter(({ index }) => lines.at(index)?.kind === 'mail')
  const inView = rows.find(({ start }) => start >= (list.scrollOffset ?? 0))
  return (rows.find(({ key }) => key === cursorMailId) ?? inView ?? rows[0])?.key
}
