import { MAIL_CATEGORIES, type MailCategory } from '../../shared/categorize.ts'
import type { ConversationRows } from '../store/grouped-rows.ts'
import { isActiveTodo, type Todo } from '../store/todo.ts'
import type { RowTest } from './conversations.ts'
import { isInInboxNow } from './snoozed.ts'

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

/** Counts the conversations that have a message of each kind; only messages that pass the test are looked at. */
export class MailCounter {
  private readonly now: number
  private readonly counts: RowTest
  private readonly byAccount = new Tally()
  private readonly byLabel = new Tally()
  private readonly byTab = new Tally()

  constructor(now: number, counts: RowTest = () => true) {
    this.now = now
    this.counts = counts
  }

  add(conversations: readonly ConversationRows[]): this {
    for (const conversation of conversations) {
      for (const row of conversation) {
        if (!isInInboxNow(row, this.now)) continue
        if ((row.flags.seen && row.labels.length === 0) || !this.counts(row)) continue
        for (const label of row.labels) this.byLabel.add(label, conversation)
        if (row.flags.seen) continue
        this.byTab.add(row.category, conversation)
        this.byAccount.add(row.accountId, conversation)
      }
    }
    return this
  }

  result(todos: readonly Todo[] = []): MailCounts {
    const categories = this.byTab.counts()
    return {
      inboxUnread: categories.get('important') ?? 0,
      byAccount: this.byAccount.counts(),
      byLabel: this.byLabel.counts(),
      byTab: Object.fromEntries(
        MAIL_CATEGORIES.map((category) => [category, categories.get(category) ?? 0])
      ) as MailCounts['byTab'],
      openTodos: todos.filter((todo) => isActiveTodo(todo) && !todo.done).length
    }
  }
}

/** Counts each conversation once in each bucket. They come one after the other, so the last one is enough to know. */
class Tally {
  private readonly buckets = new Map<string, { count: number; last: ConversationRows }>()

  add(name: string, conversation: ConversationRows): void {
    const bucket = this.buckets.get(name)
    if (!bucket) this.buckets.set(name, { count: 1, last: conversation })
    else if (bucket.last !== conversation) {
      bucket.count++
      bucket.last = conversation
    }
  }

  counts(): ReadonlyMap<string, number> {
    return new Map(Array.from(this.buckets, ([name, { count }]) => [name, count]))
  }
}
