import { Clock, Tag } from 'lucide-react'
import { shownSubject } from '../../shared/shown-subject.ts'
import { displayName } from '../kit/people.ts'
import { FOCUS_RING } from '../kit/styles.ts'
import type { InboxActivity } from '../mailbox/inbox-activity.ts'
import { useUi } from '../state/ui.ts'
import { showFocused } from './show-focused.ts'

/** New mail of the last two days that the tab shown leaves out. */
export function InboxReminder({ activity }: { readonly activity: readonly InboxActivity[] }) {
  return (
    <section aria-label="Inbox activity in the last 48 hours" className="scroll-row flex items-center gap-1.5 py-2">
      <span className="flex shrink-0 items-center gap-1.5 text-muted text-xs">
        <Clock aria-hidden size={14} />
        Last 48h
      </span>
      {activity.map((entry) => (
        <ActivityButton key={entry.key} entry={entry} />
      ))}
    </section>
  )
}

function ActivityButton({ entry }: { readonly entry: InboxActivity }) {
  const { target, title, total, unread, sender, subject } = entry
  const name = displayName(sender)
  const show = () => {
    const { setTab, setView } = useUi.getState()
    if (target.kind === 'category') setTab(target.category)
    else setView({ kind: 'label', labelId: target.labelId })
  }
  return (
    <button
      type="button"
      title={`${title}: ${total} recent, ${unread} unread · ${name} · ${shownSubject(subject)}`}
      aria-label={`${target.kind === 'label' ? 'Smart label' : 'Category'} ${title}, recent mail from ${name}`}
      onClick={show}
      onFocus={showFocused}
      className={`flex h-8 shrink-0 items-center gap-1.5 rounded-full bg-fill px-3 text-sm transition-colors hover:bg-fill-strong ${FOCUS_RING}`}
    >
      {target.kind === 'label' && <Tag aria-hidden size={13} />}
      <span className="font-medium">{title}</span>
      <span className="max-w-[180px] truncate text-muted">{name}</span>
    </button>
  )
}
