import { type RefObject, useMemo, useState } from 'react'
import type { ListRow } from '../mailbox/conversations.ts'
import type { InboxActivity } from '../mailbox/inbox-activity.ts'
import { useUi } from '../state/ui.ts'
import { InboxReminder } from './inbox-reminder.tsx'
import { type ListLine, type ListVariant, listLines } from './list-lines.ts'
import { MailCard } from './mail-card.tsx'
import { MailContextMenu } from './mail-context-menu.tsx'
import { MailRow } from './mail-row.tsx'
import { useVirtualLines } from './use-virtual-lines.ts'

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
  const { height, drawn } = useVirtualLines(lines, variant, scrollArea)

  return (
    <MailContextMenu message={menuMail} targets={menuTargets} onTarget={setMenuMailId}>
      <div className="relative w-full" style={{ height }}>
        {drawn.map(({ line, tabStop, attributes }) => (
          <div
            key={line.key}
            {...attributes}
            className={`absolute top-0 left-0 w-full ${line.kind === 'mail' ? MAIL_SPACING[variant] : ''}`}
          >
            <LineContent
              line={line}
              variant={variant}
              outgoing={outgoing}
              selectedMailId={selectedMailId}
              tabStop={tabStop}
              menuMailId={menuMailId}
              checkedIds={checked.ids}
            />
          </div>
        ))}
      </div>
    </MailContextMenu>
  )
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
