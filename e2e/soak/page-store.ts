/*
 * Copies what the page keeps in IndexedDB out to the test process. Both readers name their tables
 * with a read method for each, and one shared helper runs those reads inside the page in a single
 * transaction. The results come back as an untyped array in the order in which the tables were
 * named, so the destructuring must list them in that same order.
 */
import type { Page } from 'playwright-core'
import type { AssistantChat } from '../../src/renderer/store/assistant-chat.ts'
import type { StoredInsight } from '../../src/renderer/store/insight-row.ts'
import type { MessageRow } from '../../src/renderer/store/message-row.ts'
import type { ReplyDraft } from '../../src/renderer/store/reply-draft.ts'
import type { SavedDraft } from '../../src/renderer/store/saved-draft.ts'
import type { Todo } from '../../src/renderer/store/todo.ts'
import type { SmartLabel } from '../../src/shared/insight.ts'

export interface StoredMail {
  readonly rows: readonly MessageRow[]
  /** The ids of the rows that have a body. */
  readonly bodies: readonly string[]
  /** How many messages are taken away and not yet moved on the server. */
  readonly held: number
}

export interface StoredByAi {
  readonly rows: readonly MessageRow[]
  readonly labels: readonly SmartLabel[]
  readonly replies: readonly ReplyDraft[]
  /** What the composer keeps. */
  readonly letters: readonly SavedDraft[]
  readonly insights: readonly StoredInsight[]
  readonly todos: readonly Todo[]
  readonly chats: readonly AssistantChat[]
}

/** What the page has stored. */
export async function readStore(page: Page): Promise<StoredMail> {
  const [rows, bodies, held] = await readTables(page, { messages: 'getAll', bodies: 'getAllKeys', heldMoves: 'count' })
  return { rows, bodies, held } as StoredMail
}

export async function readAiStore(page: Page): Promise<StoredByAi> {
  const [rows, labels, replies, letters, insights, todos, chats] = await readTables(page, {
    messages: 'getAll',
    labels: 'getAll',
    replyDrafts: 'getAll',
    drafts: 'getAll',
    insights: 'getAll',
    todos: 'getAll',
    assistantChats: 'getAll'
  })
  return { rows, labels, replies, letters, insights, todos, chats } as StoredByAi
}

/** All of them at one moment. */
function readTables(
  page: Page,
  reads: Readonly<Record<string, 'getAll' | 'getAllKeys' | 'count'>>
): Promise<unknown[]> {
  // Runs inside the page, so it can use nothing from this module but the argument passed in.
  return page.evaluate(async (reads) => {
    const request = indexedDB.open('pelliwick')
    await new Promise((resolve) => request.addEventListener('success', resolve))
    const database = request.result
    const transaction = database.transaction(Object.keys(reads))
    // Makes all requests before the next await, since an IndexedDB transaction commits itself once
    // it has none pending.
    const answers = Object.entries(reads).map(([table, read]) => transaction.objectStore(table)[read]())
    // Once the transaction is complete, each request has its result.
    await new Promise((resolve) => transaction.addEventListener('complete', resolve))
    // A connection left open would hold up a later upgrade or deletion of the database.
    database.close()
    return answers.map(({ result }) => result)
  }, reads)
}
