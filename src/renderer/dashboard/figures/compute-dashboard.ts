import { MAIL_CATEGORIES } from '../../../shared/categorize.ts'
import type { SmartLabel } from '../../../shared/insight.ts'
import type { MailAccount } from '../../../shared/mail-account.ts'
import { shownSubject } from '../../../shared/shown-subject.ts'
import { matchesTodoFilter } from '../../calendar/todos/todo-rules.ts'
import type { DashboardActivity } from '../../insights/dashboard-activity.ts'
import { displayName } from '../../kit/people.ts'
import { CATEGORY_LABELS } from '../../state/mail-filter.ts'
import { accountOfDraft, type ReplyDraft } from '../../store/reply-draft.ts'
import type { SyncState } from '../../store/sync-state.ts'
import { isActiveTodo, type Todo } from '../../store/todo.ts'
import { buildDailySeries } from './daily-series.ts'
import { type InsightsByMailId, pickBestInsight, Tally, tallyReceived } from './mail-tally.ts'
import type { CountedMail, MergedMail } from './merged-mail.ts'
import { percent } from './percent.ts'
import { type DashboardRange, type InRange, rangeTest } from './ranges.ts'
import type { DashboardSnapshot } from './snapshot.ts'

const PREVIEWS = 3
/**
 * Read for a category or account without mail. It is shared between calls, so nothing may be added
 * to it.
 */
const NO_MAIL = new Tally()

/** The small tables, which are read whole. */
export interface DashboardRecords {
  readonly labels: readonly SmartLabel[]
  readonly todos: readonly Todo[]
  /** The latest answered mail first. */
  readonly replyDrafts: readonly ReplyDraft[]
  readonly syncStates: readonly SyncState[]
  /** When each chat with the assistant changed last. */
  readonly chatTimes: readonly number[]
  readonly activity: DashboardActivity
  readonly replySettings: { readonly enabled: boolean }
}

export interface DashboardInput extends DashboardRecords {
  readonly accounts: readonly MailAccount[]
  /**
   * Must hold a mail once for each kind, since nothing here removes duplicates.
   */
  readonly mail: CountedMail
  readonly insights: InsightsByMailId
  readonly range: DashboardRange
  readonly now: number
}

export function computeDashboard(input: DashboardInput): DashboardSnapshot {
  const { accounts, mail, insights, labels, range, now } = input
  const inRange = rangeTest(range, now)
  const countInRange = (copies: CountedMail['sent']) => copies.filter(({ date }) => inRange(date)).length
  // A mail counts as summarized if the best insight among its copies is an AI summary, whichever
  // folder that copy is in.
  const isSummarized = ({ ids }: MergedMail) => pickBestInsight(ids, insights)?.isAiSummary === true

  const labelIds = labels.map(({ id }) => id)
  const tally = tallyReceived({ received: mail.received, insights, labelIds, inRange, now })
  const { received, summarized, unread } = tally.all
  const primary = tally.byCategory.get('important') ?? NO_MAIL
  // Takes the range itself, not just the test made from it: the chart has a window of its own, 14
  // days for "all".
  const { points, windowLabel, average, peak } = buildDailySeries(mail, isSummarized, range, now)
  // A draft whose account is gone drops out here, and so from the count, the total, the mailboxes
  // and the previews.
  const waiting = input.replyDrafts.filter((draft) => accountOfDraft(draft, accounts))
  const aiRepliesSent = sentReplies(input.activity, range, inRange)
  const lastSyncedAt = lastSync(input.syncStates, accounts)

  return {
    range,
    managedMailboxes: accounts.length,
    providerCount: new Set(accounts.map(({ provider }) => provider)).size,
    ...(lastSyncedAt !== undefined && { lastSyncedAt }),

    receivedCount: received,
    receivedThreads: tally.conversations,
    unreadCount: unread.size,
    unreadPrimaryCount: primary.unread.size,
    sentCount: countInRange(mail.sent),
    aiSummarizedCount: summarized,
    aiSummaryCoverage: percent(summarized, received),
    extractedLinksCount: tally.links,
    categorizedCount: received,
    filteredOutOfPrimaryCount: received - primary.received,
    smartLabeledCount: tally.labeled,
    spamCaughtCount: countInRange(mail.junk) + tally.spam,

    aiRepliesSent,
    aiRepliesWaiting: waiting.length,
    aiRepliesTotal: aiRepliesSent + waiting.filter(({ createdAt, date }) => inRange(createdAt || date)).length,
    aiRepliesEnabled: input.replySettings.enabled,
    assistantChatsCount: input.chatTimes.filter(inRange).length,
    ...todoFigures(input.todos, inRange, now),
    ...suggestionFigures(input.todos, mail.received),

    categories: MAIL_CATEGORIES.map((category) => {
      // The count is of mails, the unread of conversations. One with unread mail in two categories
      // is in both, so these can add up to more than the overall unread count.
      const { received: count, unread } = tally.byCategory.get(category) ?? NO_MAIL
      return { category, label: CATEGORY_LABELS[category], count, unread: unread.size, share: percent(count, received) }
    }),
    labels: labels
      .map(({ id, name, color }) => ({ id, name, color, count: tally.byLabel.get(id) ?? 0 }))
      .sort((a, b) => b.count - a.count || a.name.localeCompare(b.name)),
    mailboxes: accounts.map((account) => {
      const { received, summarized, unread } = tally.byAccount.get(account.id) ?? NO_MAIL
      // Compares by identity, so the account found for a draft must be the very object from this
      // list.
      const waitingReplies = waiting.filter((draft) => accountOfDraft(draft, accounts) === account).length
      // A list of one never meets the rule for an empty list, so an account that was never synced
      // gets no time.
      const lastSyncAt = lastSync(input.syncStates, [account])
      return {
        account,
        received,
        unread: unread.size,
        summarized,
        waitingReplies,
        ...(lastSyncAt !== undefined && { lastSyncAt })
      }
    }),

    dailyActivity: points,
    chartWindowLabel: windowLabel,
    dailyAverage: average,
    ...(peak && { peakDay: peak }),

    pendingInvites: tally.invites.slice(0, PREVIEWS),
    waitingReplyPreviews: waiting
      .slice(0, PREVIEWS)
      .map(({ from, subject }) => ({ senderName: displayName(from), subject: shownSubject(subject) }))
  }
}

/** The archived events have lost their times, so only "All time" has them. */
function sentReplies({ events, archived }: DashboardActivity, range: DashboardRange, inRange: InRange): number {
  const sent = events.filter(({ kind, at }) => (kind === 'reply-draft-sent' || kind === 'ai-reply-sent') && inRange(at))
  return sent.length + (range === 'all' ? archived.replyDraftSent + archived.aiReplySent : 0)
}

function todoFigures(todos: readonly Todo[], inRange: InRange, now: number) {
  const active = todos.filter(isActiveTodo)
  const open = active.filter(({ done }) => !done)
  const completed = active.length - open.length
  return {
    todosAiExtracted: todos.filter(
      ({ source, status, createdAt }) => source === 'ai' && status !== 'ignored' && inRange(createdAt)
    ).length,
    todosOpen: open.length,
    todosCompleted: completed,
    todosDueToday: open.filter((todo) => matchesTodoFilter(todo, 'today', now)).length,
    todosOverdue: open.filter((todo) => matchesTodoFilter(todo, 'overdue', now)).length,
    todoCompletionRate: percent(completed, active.length)
  }
}

function suggestionFigures(todos: readonly Todo[], received: CountedMail['received']) {
  // Keyed by mail, so of two suggestions for one mail id the later in the list stays.
  const suggested = new Map(todos.flatMap((todo) => (todo.status === 'suggested' ? [[todo.mailId, todo]] : [])))
  // A suggestion counts only while its mail is among the received. The ids cover the copies of a
  // mail, so it is found whichever copy it was made from.
  const waiting =
    suggested.size === 0 ? [] : received.flatMap(({ ids }) => ids.flatMap((mailId) => suggested.get(mailId) ?? []))
  // On equal times the first one met is kept.
  const newest = waiting.reduce<Todo | undefined>(
    (latest, todo) => (latest && latest.createdAt >= todo.createdAt ? latest : todo),
    undefined
  )
  return {
    todosSuggested: waiting.length,
    ...(newest?.mailId !== undefined && { newestSuggestion: { mailId: newest.mailId, title: newest.title } })
  }
}

/** When any folder of these accounts was synced last; without accounts, any folder at all. */
function lastSync(states: readonly SyncState[], accounts: readonly MailAccount[]): number | undefined {
  // Times of zero or NaN are dropped: one NaN would make the maximum NaN, and an empty list would
  // make it -Infinity.
  const times = states
    .filter(({ accountId }) => accounts.length === 0 || accounts.some(({ id }) => id === accountId))
    .map(({ lastSyncAt }) => lastSyncAt)
    .filter((time) => Number.isFinite(time) && time > 0)
  return times.length === 0 ? undefined : Math.max(...times)
}
