/*
 * Builds six metric buttons from one dashboard snapshot. A small function per metric picks the
 * figure, the wording, the badge and the click target and returns them as plain props, and
 * `KpiCard` lays them all out alike. Nothing here holds state or reads the store: a click goes
 * through the shared destination helpers or straight to the UI store. Where two badges could
 * apply, the function's own order of checks decides which one shows.
 */
import { CalendarCheck, ChevronRight, Inbox, Layers, type LucideIcon, Mail, Reply, Sparkles } from 'lucide-react'
import type { ReactNode } from 'react'
import { Badge, type BadgeTone } from '../../kit/badge.tsx'
import { useUi } from '../../state/ui.ts'
import type { DashboardSnapshot, SnapshotProps } from '../figures/snapshot.ts'
import { dotted, plural } from '../words.ts'
import { Bar, CARD_BUTTON, CategoryBar, IconChip, type Tone, toneColor } from './card-parts.tsx'
import { showCalendar, showInbox, showReplyDrafts } from './destinations.ts'

/**
 * Shared with the loading placeholder in the dashboard pane, so that its shapes wrap at the same
 * widths as the real cards. The widths are those of the surrounding container, not of the window.
 */
export const KPI_COLUMNS = 'grid @min-[520px]:grid-cols-2 @min-[860px]:grid-cols-3 grid-cols-1 gap-3'

/** From this percentage on, the summaries' coverage counts as good. */
const GOOD_COVERAGE = 80

interface KpiCardProps {
  readonly label: string
  readonly value: number
  readonly detail: string
  readonly icon: LucideIcon
  readonly tone: Tone
  readonly badge?: string
  readonly badgeTone?: BadgeTone
  readonly footer?: ReactNode
  readonly onClick: () => void
}

export function DashboardKpiGrid({ snapshot }: SnapshotProps) {
  return (
    <section aria-label="Key metrics" className={KPI_COLUMNS}>
      <KpiCard {...mailboxes(snapshot)} />
      <KpiCard {...received(snapshot)} />
      <KpiCard {...summarized(snapshot)} />
      <KpiCard {...replies(snapshot)} />
      <KpiCard {...categorized(snapshot)} />
      <KpiCard {...schedules(snapshot)} />
    </section>
  )
}

/**
 * The icon row comes later in the markup but is put in grid row one, so the button's accessible
 * name starts with figure and label, as in "3 Emails received". The `{' '}` pieces keep the words
 * of neighbouring spans apart in that name; the tests match on it.
 */
function KpiCard({ label, value, detail, icon, tone, badge, badgeTone = 'neutral', footer, onClick }: KpiCardProps) {
  return (
    <button type="button" onClick={onClick} className={`${CARD_BUTTON} grid grid-cols-1 content-start p-4`}>
      {/* The figure is read first, though it stands second. */}
      <span className="mt-2.5 flex items-baseline gap-2">
        <span className="font-bold text-[28px] tabular-nums leading-9 tracking-tight">{value.toLocaleString()}</span>{' '}
        <span className="truncate font-medium text-ink-secondary">{label}</span>
      </span>{' '}
      <span className="row-start-1 flex items-center gap-1.5">
        <IconChip icon={icon} tone={tone} />
        <span className="flex-1" />
        {badge && <Badge tone={badgeTone}>{badge}</Badge>}
        <ChevronRight aria-hidden size={16} className="text-faint transition-transform group-hover:translate-x-0.5" />
      </span>{' '}
      <span className="truncate text-[13px] text-muted">{detail}</span>
      {footer && <span className="mt-2.5">{footer}</span>}
    </button>
  )
}

/**
 * Names the tab outright, because `showInbox` without one keeps whichever tab was open and the
 * list might then not match the card's figure. It also takes no argument, so the click event that
 * the button passes can't end up as the tab.
 */
const showAllMail = () => showInbox('all')

/**
 * The later spread wins: with a known sync time and 3 unread the badge reads "3 unread", with none
 * unread "Caught up". Without a sync time and without unread mail there is no badge, since
 * spreading `false` adds nothing. With no mailbox the click opens the account settings instead of
 * an empty inbox.
 */
function mailboxes(snapshot: DashboardSnapshot): KpiCardProps {
  const { managedMailboxes: value, providerCount, unreadCount, unreadPrimaryCount, lastSyncedAt } = snapshot
  const primary = unreadPrimaryCount > 0 ? `${unreadPrimaryCount} unread Primary` : 'Primary clear'
  return {
    label: value === 1 ? 'Mailbox managed' : 'Mailboxes managed',
    value,
    detail: value === 0 ? 'Add Gmail, Outlook, iCloud, or IMAP' : dotted(plural(providerCount, 'provider'), primary),
    icon: Inbox,
    tone: 'blue',
    ...(lastSyncedAt !== undefined && { badge: 'Caught up', badgeTone: 'success' }),
    ...(unreadCount > 0 && { badge: `${unreadCount} unread`, badgeTone: 'accent' }),
    onClick: value === 0 ? () => useUi.getState().openSettings('accounts') : showAllMail
  }
}

function received({ receivedCount, receivedThreads, sentCount, dailyAverage }: DashboardSnapshot): KpiCardProps {
  return {
    label: 'Emails received',
    value: receivedCount,
    detail: dotted(plural(receivedThreads, 'conversation'), `avg ${dailyAverage}/day`),
    icon: Mail,
    tone: 'indigo',
    ...(sentCount > 0 && { badge: `${sentCount} sent` }),
    onClick: showAllMail
  }
}

/**
 * Coverage is used as a percentage from 0 to 100, in the badge and as the bar's length. At 80 the
 * badge turns to the success tone, at 79 it is still neutral. The badge has no condition, so 0% is
 * shown too.
 */
function summarized(snapshot: DashboardSnapshot): KpiCardProps {
  const { aiSummarizedCount: value, aiSummaryCoverage: coverage, extractedLinksCount: links } = snapshot
  return {
    label: 'AI summarized',
    value,
    detail:
      links > 0
        ? `${plural(links, 'key link')} extracted from summaries`
        : `${value} of ${snapshot.receivedCount} received emails`,
    icon: Sparkles,
    tone: 'purple',
    badge: `${coverage}%`,
    badgeTone: coverage >= GOOD_COVERAGE ? 'success' : 'neutral',
    footer: <Bar label="AI summary coverage" length={coverage} color={toneColor('purple')} />,
    onClick: showAllMail
  }
}

/**
 * Waiting drafts outrank sent ones because their spread comes last: 2 sent and 1 waiting give the
 * badge "1 waiting", while the detail line still tells both.
 */
function replies({ aiRepliesTotal, aiRepliesSent: sent, aiRepliesWaiting: waiting }: DashboardSnapshot): KpiCardProps {
  return {
    label: aiRepliesTotal === 1 ? 'AI reply' : 'AI replies',
    value: aiRepliesTotal,
    detail: dotted(`${sent} sent`, `${waiting} waiting for review`),
    icon: Reply,
    tone: 'teal',
    ...(sent > 0 && { badge: `${sent} sent`, badgeTone: 'success' }),
    ...(waiting > 0 && { badge: `${waiting} waiting`, badgeTone: 'accent' }),
    onClick: showReplyDrafts
  }
}

/**
 * With nothing categorized the footer is `false`, which `KpiCard` tests before it renders the
 * wrapper, so no empty gap is left below the detail.
 */
function categorized(snapshot: DashboardSnapshot): KpiCardProps {
  const { categorizedCount, filteredOutOfPrimaryCount: filtered, categories } = snapshot
  return {
    label: 'Categorized',
    value: categorizedCount,
    detail: dotted(`${snapshot.smartLabeledCount} smart-labeled`, `${filtered} filtered from Primary`),
    icon: Layers,
    tone: 'orange',
    ...(filtered > 0 && { badge: `${filtered} filtered` }),
    footer: categorizedCount > 0 && <CategoryBar categories={categories} thin />,
    onClick: showAllMail
  }
}

/**
 * Suggestions awaiting review take the badge from the completion rate, so 2 suggested at a rate of
 * 50 reads "2 to review". The bar in the footer shows the rate either way. Overdue to-dos are
 * named first in the detail, and left out when there are none.
 */
function schedules(snapshot: DashboardSnapshot): KpiCardProps {
  const { todosOverdue: overdue, todosOpen: open, todosCompleted: done } = snapshot
  const { todosSuggested: suggested, todoCompletionRate: rate } = snapshot
  return {
    label: 'AI schedules',
    value: snapshot.todosAiExtracted,
    detail:
      overdue > 0
        ? dotted(`${overdue} overdue`, `${open} open`, `${done} done`)
        : dotted(`${open} open`, `${done} completed`),
    icon: CalendarCheck,
    tone: 'green',
    badge: suggested > 0 ? `${suggested} to review` : `${rate}% done`,
    badgeTone: suggested > 0 ? 'accent' : 'success',
    footer: <Bar label="Schedule completion" length={rate} color={toneColor('green')} />,
    onClick: showCalendar
  }
}
