/*
 * Lists what was done automatically, one row per kind of work, each with a total, a line of detail
 * and a place to go. `impactRows` turns the snapshot into plain row data and the card draws those
 * rows in the given order. The rows are fixed: a total of 0 is shown and not left out.
 */
import { CalendarCheck, Funnel, type LucideIcon, MessageCircle, Reply, Sparkles, Tag } from 'lucide-react'
import { toggleAssistant } from '../../assistant/open-assistant.ts'
import { rowSeparator } from '../../kit/styles.ts'
import type { DashboardSnapshot, SnapshotProps } from '../figures/snapshot.ts'
import { dotted, plural } from '../words.ts'
import { CARD, CardHeading, IconChip, ROW_BUTTON, type Tone, TwoLines } from './card-parts.tsx'
import { manageLabels, showCalendar, showInbox, showReplyDrafts } from './destinations.ts'

/**
 * The title doubles as the React key, so no two rows may share one.
 */
interface ImpactRow {
  readonly title: string
  readonly subtitle: string
  readonly value: number
  readonly icon: LucideIcon
  readonly tone: Tone
  readonly onClick: () => void
}

export function SummaryBreakdownCard({ snapshot }: SnapshotProps) {
  return (
    <div className={`${CARD} flex flex-col gap-2 p-4 pb-2`}>
      <CardHeading title="Pelliwick AI impact" subtitle="Work handled automatically in the background" />
      <ul>
        {impactRows(snapshot).map(({ title, subtitle, value, icon, tone, onClick }) => (
          <li key={title} className={`py-0.5 ${rowSeparator}`}>
            <button type="button" onClick={onClick} className={`flex items-center gap-3 py-1.5 ${ROW_BUTTON}`}>
              <IconChip icon={icon} tone={tone} />
              <TwoLines title={title} subtitle={subtitle} />{' '}
              <span className="font-semibold text-base tabular-nums">{value.toLocaleString()}</span>
            </button>
          </li>
        ))}
      </ul>
    </div>
  )
}

/**
 * The noise row adds two separate counts, so 12 messages outside Primary and 3 of spam give 15,
 * and the subtitle shows both parts. The sum is right as long as the snapshot doesn't count spam
 * among the filtered mail as well.
 */
function impactRows(snapshot: DashboardSnapshot): readonly ImpactRow[] {
  const { filteredOutOfPrimaryCount: filtered, spamCaughtCount: spam } = snapshot
  return [
    {
      title: 'Summaries written',
      subtitle: dotted(`${snapshot.aiSummaryCoverage}% coverage`, plural(snapshot.extractedLinksCount, 'key link')),
      value: snapshot.aiSummarizedCount,
      icon: Sparkles,
      tone: 'purple',
      // Keeps the tab the inbox had. The arrow function matters: passed directly, `showInbox`
      // would get the click event as its tab.
      onClick: () => showInbox()
    },
    {
      title: 'Auto-reply drafts',
      subtitle: dotted(`${snapshot.aiRepliesSent} sent`, `${snapshot.aiRepliesWaiting} waiting`),
      value: snapshot.aiRepliesTotal,
      icon: Reply,
      tone: 'teal',
      onClick: showReplyDrafts
    },
    {
      title: 'Smart-labeled mail',
      subtitle: `Across ${plural(snapshot.labels.length, 'active label')}`,
      value: snapshot.smartLabeledCount,
      icon: Tag,
      tone: 'blue',
      onClick: manageLabels
    },
    {
      title: 'Noise filtered',
      subtitle: dotted(`${filtered} non-Primary`, `${spam} spam`),
      value: filtered + spam,
      icon: Funnel,
      tone: 'orange',
      // As with the summaries, no tab is chosen, since the total spans several categories and
      // spam.
      onClick: () => showInbox()
    },
    {
      title: 'Schedules extracted',
      subtitle: dotted(`${snapshot.todosOpen} open`, `${snapshot.todosCompleted} done`),
      value: snapshot.todosAiExtracted,
      icon: CalendarCheck,
      tone: 'green',
      onClick: showCalendar
    },
    {
      title: 'AI assistant chats',
      subtitle: 'Ask about any email or schedule',
      value: snapshot.assistantChatsCount,
      icon: MessageCircle,
      tone: 'indigo',
      // The `void` drops whatever the call returns, because the row's handler promises no result.
      onClick: () => void toggleAssistant(null)
    }
  ]
}
