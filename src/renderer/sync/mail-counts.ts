import { MAIL_CATEGORIES, type MailCategory } from '../../shared/categorize.ts'
import { ByConversation } from '../store/by-conversation.ts'
import { INBOX } from '../store/mail-keys.ts'
import type { MessageRow } from '../store/message-row.ts'
import { isActiveTodo, type Todo } from '../store/todo.ts'

/** Conversations, never messages; what is snoozed counts nowhere. */
export interface MailCounts {
  /** Unread mail from people. */
  readonly inboxUnread: number
  readonly byAccount: ReadonlyMap<string, number>
  /** Read or not. */
  readonly byLabel: ReadonlyMap<string, number>
  readonly byTab: Readonly<Record<MailCategory, number>>
  readonly openTodos: number
}

export function computeCounts(rows: readonly MessageRow[], todos: readonly Todo[], now: number): MailCounts {
  const byAccount = new Tally()
  const byLabel = new Tally()
  const byTab = new Tally()
  for (const row of rows) {
    // A snooze that ends exactly at `now` is over: with now 1000, a row snoozed until 1000 counts
    // and one until 1001 does not.
    if (row.folder !== INBOX || (row.snoozeUntil !== undefined && row.snoozeUntil > now)) continue
    if (row.flags.seen && row.labels.length === 0) continue
    for (const label of row.labels) byLabel.add(label, row)
    // Has to come after the labels, which count read mail too.
    if (row.flags.seen) continue
    byTab.add(row.category, row)
    byAccount.add(row.accountId, row)
  }
  // A bucket exists once a row was added to it, so a category without unread mail is missing here
  // and falls back to 0.
  const categories = byTab.counts()
  return {
    inboxUnread: categories.get('important') ?? 0,
    byAccount: byAccount.counts(),
    byLabel: byLabel.counts(),
    byTab: Object.fromEntries(
      MAIL_CATEGORIES.map((category) => [category, categories.get(category) ?? 0])
    ) as MailCounts['byTab'],
    openTodos: todos.filter((todo) => isActiveTodo(todo) && !todo.done).length
  }
}

/** Counts each conversation once in each bucket. */
class Tally {
  private readonly buckets = new Map<string, ByConversation<true>>()

  add(bucket: string, row: MessageRow): void {
    let members = this.buckets.get(bucket)
    if (!members) {
      members = new ByConversation()
      this.buckets.set(bucket, members)
    }
    members.set(row, true)
  }

  counts(): ReadonlyMap<string, number> {
    return new Map(Array.from(this.buckets, ([bucket, { size }]) => [bucket, size]))
  }
}
