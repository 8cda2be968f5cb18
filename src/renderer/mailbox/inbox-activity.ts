/*
 * Sums up recent mail by category and by label, so that the list can point to what its current tab
 * leaves out. recentMessages first cuts the conversations down to a small set of rows;
 * recentInboxActivity then checks each row's date, groups the rows and has summarize turn each
 * group into one reminder. Empty groups yield undefined and are dropped before sorting. A message
 * can count in its category and in several labels at once. Nothing is stored here, and the caller
 * supplies the time.
 */
import { MAIL_CATEGORIES, type MailCategory } from '../../shared/categorize.ts'
import type { MailAddress } from '../../shared/email-address.ts'
import type { SmartLabel } from '../../shared/insight.ts'
import { CATEGORY_LABELS, type ListTab } from '../state/mail-filter.ts'
import type { ConversationRows } from '../store/grouped-rows.ts'
import type { MessageRow } from '../store/message-row.ts'

/**
 * Two days.
 */
const ACTIVITY_WINDOW_MS = 172_800_000

/** Reminds of new mail that the tab shown leaves out. */
export interface InboxActivity {
  /**
   * Unique among the reminders, as the prefix keeps categories and labels apart; it also settles
   * ties in the order.
   */
  readonly key: string
  readonly target:
    | { readonly kind: 'category'; readonly category: MailCategory }
    | { readonly kind: 'label'; readonly labelId: string }
  readonly title: string
  /**
   * Counts messages, not conversations.
   */
  readonly total: number
  readonly unread: number
  /** Of the newest mail. */
  readonly sender: MailAddress
  readonly subject: string
  readonly date: number
}

/** What reminders can be about: little, however full the inbox. */
export function recentMessages(conversations: readonly ConversationRows[], now: number): readonly MessageRow[] {
  // Relies on the first row being the newest. The whole conversation is kept, older rows included,
  // and an empty one is dropped.
  return conversations.filter(([newest]) => newest && newest.date >= now - ACTIVITY_WINDOW_MS).flat()
}

export function recentInboxActivity(
  rows: readonly MessageRow[],
  labels: readonly SmartLabel[],
  tab: ListTab,
  now: number
): readonly InboxActivity[] {
  // Checked again for each row, since a recent conversation can bring old messages along. Mail
  // dated in the future is left out, or it would lead the list until its time came.
  const recent = rows.filter(({ date }) => date >= now - ACTIVITY_WINDOW_MS && date <= now)
  // The tabs of all mail show mail from people at the top already.
  const shown = tab === 'all' || tab === 'unread' ? 'important' : tab
  const categories = MAIL_CATEGORIES.filter((category) => category !== shown).map((category) =>
    summarize(
      recent.filter((row) => row.category === category),
      { key: `category-${category}`, target: { kind: 'category', category }, title: CATEGORY_LABELS[category] }
    )
  )
  // Labels are summed up whatever the tab is.
  const labelled = labels.map(({ id, name }) =>
    summarize(
      recent.filter((row) => row.labels.includes(id)),
      { key: `label-${id}`, target: { kind: 'label', labelId: id }, title: name }
    )
  )
  // Dates are equal when one message is the newest of both a category and a label. The key then
  // decides, so "category-updates" comes before "label-work".
  return [...categories, ...labelled]
    .filter((activity) => activity !== undefined)
    .sort((a, b) => b.date - a.date || (a.key < b.key ? -1 : 1))
}

function summarize(
  rows: readonly MessageRow[],
  about: Pick<InboxActivity, 'key' | 'target' | 'title'>
): InboxActivity | undefined {
  const [first, ...others] = rows
  if (!first) return undefined
  // Assumes no order of the rows; of equal dates, the first row wins.
  const newest = others.reduce((best, row) => (row.date > best.date ? row : best), first)
  return {
    ...about,
    total: rows.length,
    unread: rows.filter(({ flags }) => !flags.seen).length,
    sender: newest.from,
    subject: newest.subject,
    date: newest.date
  }
}
