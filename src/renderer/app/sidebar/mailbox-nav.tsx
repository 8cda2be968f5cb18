/*
 * Builds the fixed upper part of the sidebar: dashboard, inbox, the folders of MAILBOXES indented
 * beneath it, calendar and reply drafts. The current view in the UI store decides which row is
 * marked, and a click replaces that view, so the highlight follows the store and no row keeps a
 * selection of its own. Counts come from separate hooks, and SidebarItem hides those that are
 * zero.
 */
import { CalendarDays, LayoutDashboard, Reply } from 'lucide-react'
import { useReplyQueueCount } from '../../insights/replies/use-reply-queue.ts'
import { FolderIcon } from '../../kit/icons.tsx'
import { MAILBOXES } from '../../mailbox/folder-names.ts'
import { useCount } from '../../mailbox/use-counts.ts'
import { useUi } from '../../state/ui.ts'
import type { View } from '../../state/view.ts'
import { InboxIcon } from './inbox-icon.tsx'
import { NESTED_INDENT } from './indents.ts'
import { SidebarItem } from './sidebar-item.tsx'

export function MailboxNav() {
  const view = useUi(({ view }) => view)
  const { setView } = useUi.getState()
  const inboxUnread = useCount(({ inboxUnread }) => inboxUnread)
  const openTodos = useCount(({ openTodos }) => openTodos)
  const waitingReplies = useReplyQueueCount()
  // Covers the views that need nothing but their kind. Mailbox rows can't use it: they share one
  // kind and differ by role, so both must match for a row to be active.
  const item = (kind: Extract<View['kind'], 'inbox' | 'dashboard' | 'todo' | 'replies'>) => ({
    active: view.kind === kind,
    onClick: () => setView({ kind })
  })
  return (
    <nav aria-label="Mailboxes" className="flex flex-col gap-0.5">
      <SidebarItem {...item('dashboard')} icon={<LayoutDashboard size={20} strokeWidth={1.8} />} label="Dashboard" />
      <SidebarItem
        {...item('inbox')}
        icon={<InboxIcon active={view.kind === 'inbox'} />}
        label="Inbox"
        count={inboxUnread}
        countStands
      />
      {MAILBOXES.map(({ role, label }) => (
        <SidebarItem
          key={role}
          icon={<FolderIcon specialUse={role} size={20} />}
          label={label}
          indent={NESTED_INDENT}
          active={view.kind === 'mailbox' && view.role === role}
          onClick={() => setView({ kind: 'mailbox', role })}
        />
      ))}
      <SidebarItem
        {...item('todo')}
        icon={<CalendarDays size={20} strokeWidth={1.8} />}
        label="Calendar"
        count={openTodos}
      />
      <SidebarItem
        {...item('replies')}
        icon={<Reply size={20} strokeWidth={1.8} />}
        label="Reply drafts"
        count={waitingReplies}
      />
    </nav>
  )
}
