import { startOfDay, subDays, subMonths } from 'date-fns'
import { MAIL_CATEGORIES, type MailCategory } from '../../shared/categorize.ts'
import { emailKey } from '../../shared/email-address.ts'
import type { MailMessage } from '../../shared/mail-message.ts'
import { isVisibleAttachment } from '../kit/visible-attachments.ts'

export { MAIL_CATEGORIES }

export const CATEGORY_LABELS: Readonly<Record<MailCategory, string>> = {
  important: 'Primary',
  verification: 'Codes',
  updates: 'Updates',
  promotions: 'Promotions',
  social: 'Social',
  forums: 'Forums'
}

export type DateRange = 'all' | 'today' | 'week' | 'month' | 'half-year'

/** In the order in which they are offered. */
export const DATE_RANGE_LABELS: Readonly<Record<DateRange, string>> = {
  all: 'All',
  today: 'Today',
  week: 'Last 7 days',
  month: 'Last 30 days',
  'half-year': 'Last 6 months'
}

export interface MailFilter {
  readonly read: 'all' | 'unread'
  readonly toMe: boolean
  readonly ccMe: boolean
  readonly withAttachments: boolean
  readonly date: DateRange
  /** In their usual order, never empty. */
  readonly categories: readonly MailCategory[]
  /** Empty means every account. */
  readonly accountIds: readonly string[]
}

export const DEFAULT_FILTER: MailFilter = {
  read: 'all',
  toMe: false,
  ccMe: false,
  withAttachments: false,
  date: 'all',
  categories: MAIL_CATEGORIES,
  accountIds: []
}

export type ListTab = 'all' | 'unread' | MailCategory

/** What the filter reads of a stored row. */
export type FilteredRow = Pick<MailMessage, 'accountId' | 'flags' | 'category' | 'attachments' | 'date' | 'to' | 'cc'>

/** Views that are about one account, or that show no category tabs, leave these parts of the filter aside. */
export interface FilterScope {
  readonly anyAccount?: boolean
  readonly anyCategory?: boolean
}

export function isFilterActive(filter: MailFilter): boolean {
  return (
    filter.read !== 'all' ||
    filter.toMe ||
    filter.ccMe ||
    filter.withAttachments ||
    filter.date !== 'all' ||
    filter.categories.length < MAIL_CATEGORIES.length ||
    filter.accountIds.length > 0
  )
}

/** The earliest date that passes, if there is one. */
export function dateLowerBound(date: DateRange, now: number): number | undefined {
  switch (date) {
    case 'today':
      return startOfDay(now).getTime()
    case 'week':
      return subDays(now, 7).getTime()
    case 'month':
      return subMonths(now, 1).getTime()
    case 'half-year':
      return subMonths(now, 6).getTime()
    default:
      return undefined
  }
}

export function addressedToMe(row: FilteredRow, filter: MailFilter, ownAddresses: ReadonlySet<string>): boolean {
  if (!filter.toMe && !filter.ccMe) return true
  const candidates = [...(filter.toMe ? row.to : []), ...(filter.ccMe ? row.cc : [])]
  return candidates.some(({ email }) => ownAddresses.has(emailKey(email)))
}

/** Made once for many rows: what doesn't depend on the row is worked out beforehand. */
export function filterTest(
  filter: MailFilter,
  ownAddresses: ReadonlySet<string>,
  now: number,
  { anyAccount = false, anyCategory = false }: FilterScope = {}
): (row: FilteredRow) => boolean {
  const { read, categories, accountIds, withAttachments } = filter
  const earliest = dateLowerBound(filter.date, now) ?? Number.NEGATIVE_INFINITY
  const everyAccount = anyAccount || accountIds.length === 0
  const everyCategory = anyCategory || categories.length === MAIL_CATEGORIES.length
  return (row) =>
    (read === 'all' || !row.flags.seen) &&
    (everyAccount || accountIds.includes(row.accountId)) &&
    (everyCategory || categories.includes(row.category)) &&
    (!withAttachments || row.attachments.some(isVisibleAttachment)) &&
    row.date >= earliest &&
    addressedToMe(row, filter, ownAddresses)
}

/** A tab that the filter hides is shown again when its category comes back, so the chosen one is kept. */
export function activeTab(tab: ListTab, filter: MailFilter): ListTab {
  return tab === 'all' || tab === 'unread' || filter.categories.includes(tab) ? tab : 'all'
}

export function withKnownAccounts(filter: MailFilter, known: readonly string[]): MailFilter {
  const accountIds = filter.accountIds.filter((id) => known.includes(id))
  return accountIds.length === filter.accountIds.length ? filter : { ...filter, accountIds }
}
