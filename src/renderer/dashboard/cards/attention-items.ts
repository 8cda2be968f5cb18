/*
 * Turns a dashboard snapshot into the short list of things that wait for the user, each with its
 * words, its look and a click that leads to the matter. There is one function per kind, which
 * returns an item or undefined, and attentionItems puts the results together. Nothing is fetched
 * here: counts and previews come from the snapshot, and the clicks change what the app shows.
 */
import { CalendarClock, CalendarPlus, type LucideIcon, Mail, Reply } from 'lucide-react'
import { useUi } from '../../state/ui.ts'
import type { DashboardSnapshot } from '../figures/snapshot.ts'
import { dotted, INVITE_TIME, plural } from '../words.ts'
import type { Tone } from './card-parts.tsx'
import { showCalendar, showInbox, showReplyDrafts } from './destinations.ts'

/**
 * DashboardAttention uses `action` as the React key, so two items in one list must not share the
 * word.
 */
export interface AttentionItem {
  readonly title: string
  readonly subtitle: string
  /** Each item has its own. */
  readonly action: string
  readonly icon: LucideIcon
  readonly tone: Tone
  readonly onClick: () => void
}

/** What waits for the user, at most one item of each kind. */
export function attentionItems(snapshot: DashboardSnapshot): AttentionItem[] {
  // The order of the functions is the order on the screen. An undefined becomes an empty list,
  // which flatMap drops, while a single item is taken as it is.
  return [replies, unread, schedules, invite].flatMap((item) => item(snapshot) ?? [])
}

/**
 * The first preview decides whether there is an item; the count only fills the title.
 */
function replies({ aiRepliesWaiting, waitingReplyPreviews: [newest] }: DashboardSnapshot): AttentionItem | undefined {
  if (!newest) return undefined
  return {
    title: `${plural(aiRepliesWaiting, 'AI reply draft')} ready to send`,
    subtitle: dotted(newest.senderName, newest.subject),
    action: 'Review',
    icon: Reply,
    tone: 'teal',
    onClick: showReplyDrafts
  }
}

/**
 * Unread mail outside Primary makes no item by itself. With 3 unread in Primary and 8 overall the
 * subtitle names the 8; with 3 and 3 it says "Waiting in your inbox".
 */
function unread({ unreadPrimaryCount, unreadCount }: DashboardSnapshot): AttentionItem | undefined {
  if (unreadPrimaryCount === 0) return undefined
  return {
    title: plural(unreadPrimaryCount, 'unread Primary conversation'),
    subtitle:
      unreadCount > unreadPrimaryCount ? `${unreadCount} unread across all categories` : 'Waiting in your inbox',
    action: 'Read',
    icon: Mail,
    tone: 'blue',
    onClick: () => showInbox('unread')
  }
}

function schedules(snapshot: DashboardSnapshot): AttentionItem | undefined {
  const { todosOverdue: overdue, todosDueToday: today, todosSuggested: suggested } = snapshot
  // A zero count is passed as false and leaves no words. With 2 overdue and none today only "2
  // overdue" remains; with neither, the suggestions get their turn. Suggestions thus never stand
  // beside due schedules as a second item, but are counted in the title.
  const due = dotted(overdue > 0 && `${overdue} overdue`, today > 0 && `${today} due today`)
  if (!due) return suggestions(snapshot)
  return {
    title: dotted(due, suggested > 0 && `${suggested} AI suggested`),
    subtitle: `${plural(snapshot.todosOpen, 'open schedule')} in Calendar`,
    action: 'Calendar',
    icon: CalendarClock,
    tone: overdue > 0 ? 'orange' : 'purple',
    onClick: showCalendar
  }
}

/** The calendar doesn't show them before they are accepted, which their mail offers. */
function suggestions({ todosSuggested, newestSuggestion: newest }: DashboardSnapshot): AttentionItem | undefined {
  if (!newest) return undefined
  return {
    title: plural(todosSuggested, 'AI-suggested schedule'),
    subtitle: newest.title,
    action: 'Decide',
    icon: CalendarClock,
    tone: 'purple',
    onClick: () => useUi.getState().selectMail(newest.mailId)
  }
}

/**
 * Only the first pending invite is offered, so the order of the snapshot's list decides which one.
 */
function invite({ pendingInvites: [next] }: DashboardSnapshot): AttentionItem | undefined {
  if (!next) return undefined
  return {
    title: next.title,
    subtitle: dotted(new Date(next.start).toLocaleString('en-US', INVITE_TIME), next.organizer, 'RSVP needed'),
    action: 'Open',
    icon: CalendarPlus,
    tone: 'indigo',
    onClick: () => useUi.getState().selectMail(next.mailId)
  }
}
