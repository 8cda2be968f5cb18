import type { Page } from 'playwright-core'
import type { MessageRow } from '../../src/renderer/store/message-row.ts'

export interface StoredMail {
  readonly rows: readonly MessageRow[]
  /** The ids of the rows that have a body. */
  readonly bodies: readonly string[]
  /** How many messages are taken away and not yet moved on the server. */
  readonly held: number
}

/** What the page has stored. */
export function readStore(page: Page): Promise<StoredMail> {
  return page.evaluate(async () => {
    const request = indexedDB.open('pelliwick')
    await new Promise((resolve) => request.addEventListener('success', resolve))
    const database = request.result
    const transaction = database.transaction(['messages', 'bodies', 'heldMoves'])
    const answers = [
      transaction.objectStore('messages').getAll(),
      transaction.objectStore('bodies').getAllKeys(),
      transaction.objectStore('heldMoves').count()
    ] as const
    await new Promise((resolve) => transaction.addEventListener('complete', resolve))
    database.close()
    const [messages, bodies, held] = answers
    return { rows: messages.result as MessageRow[], bodies: bodies.result as string[], held: held.result }
  })
}
