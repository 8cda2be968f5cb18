import type { MessageRow } from './message-row.ts'
import { TextMap } from './text-map.ts'

type Placed = Pick<MessageRow, 'accountId' | 'threadId'>

/** Something for each conversation. Unlike a map of keys it builds no text, of which long lists would need many. */
export class ByConversation<Value> {
  size = 0
  private readonly accounts = new Map<string, TextMap<Value>>()

  get({ accountId, threadId }: Placed): Value | undefined {
    return this.accounts.get(accountId)?.get(threadId)
  }

  set({ accountId, threadId }: Placed, value: Value): void {
    let threads = this.accounts.get(accountId)
    if (!threads) {
      threads = new TextMap()
      this.accounts.set(accountId, threads)
    }
    const before = threads.size
    threads.set(threadId, value)
    this.size += threads.size - before
  }
}
