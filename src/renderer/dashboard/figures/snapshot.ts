import type { MailCategory } from '../../../shared/categorize.ts'
import type { SmartLabel } from '../../../shared/insight.ts'
import type { MailAccount } from '../../../shared/mail-account.ts'
import type { DailyPoint, DailySeries } from './daily-series.ts'
import type { PendingInvite } from './merged-mail.ts'
import type { DashboardRange } from './ranges.ts'

export interface CategoryStat {
  readonly category: MailCategory
  readonly label: string
  readonly count: number
  readonly unread: number
  /** In percent of the received mail. */
  readonly share: number
}

export interface LabelStat extends Pick<SmartLabel, 'id' | 'name' | 'color'> {
  readonly count: number
}

export interface MailboxStat {
  readonly account: MailAccount
  readonly received: number
  readonly unread: number
  readonly summarized: number
  readonly waitingReplies: number
  readonly lastSyncAt?: number
}

export interface WaitingReplyPreview {
  readonly senderName: string
  readonly subject: string
}

/**
 * Every figure of the dashboard. What has happened is counted within the range; what waits (unread
 * conversations, drafts, open and suggested to-dos, invitations) is counted whatever its date.
 */
export interface DashboardSnapshot {
  readonly range: DashboardRange
  readonly managedMailboxes: number
  readonly providerCount: number
  readonly lastSyncedAt?: number

  readonly receivedCount: number
  readonly receivedThreads: number
  readonly unreadCount: number
  readonly unreadPrimaryCount: number
  readonly sentCount: number
  readonly aiSummarizedCount: number
  /** In percent. */
  readonly aiSummaryCoverage: number
  readonly extractedLinksCount: number
  readonly categorizedCount: number
  readonly filteredOutOfPrimaryCount: number
  readonly smartLabeledCount: number
  readonly spamCaughtCount: number

  readonly aiRepliesSent: number
  readonly aiRepliesWaiting: number
  /** Those sent, and the waiting ones that were written within the range. */
  readonly aiRepliesTotal: number
  readonly aiRepliesEnabled: boolean
  readonly assistantChatsCount: number

  readonly todosAiExtracted: number
  /** Only those whose mail is still there. */
  readonly todosSuggested: number
  readonly newestSuggestion?: { readonly mailId: string; readonly title: string }
  readonly todosOpen: number
  readonly todosCompleted: number
  readonly todosDueToday: number
  readonly todosOverdue: number
  /** In percent. */
  readonly todoCompletionRate: number

  readonly categories: readonly CategoryStat[]
  /** The one with the most mail first. */
  readonly labels: readonly LabelStat[]
  readonly mailboxes: readonly MailboxStat[]

  readonly dailyActivity: readonly DailyPoint[]
  readonly chartWindowLabel: string
  readonly dailyAverage: number
  readonly peakDay?: NonNullable<DailySeries['peak']>

  /** The earliest few. */
  readonly pendingInvites: readonly PendingInvite[]
  /** The newest few. */
  readonly waitingReplyPreviews: readonly WaitingReplyPreview[]
}

export interface SnapshotProps {
  readonly snapshot: DashboardSnapshot
}
