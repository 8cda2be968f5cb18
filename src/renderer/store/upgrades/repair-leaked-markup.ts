/*
 * Replaces previews that show markup and deletes the offline summaries made from such mail. The
 * pass over the messages gathers the ids that the pass over the insights then looks up, so their
 * order matters.
 */
import type { Transaction } from 'dexie'
import { isHtmlSource, makeSnippet } from '../../../shared/html-to-text.ts'
import type { StoredInsight } from '../insight-row.ts'
import type { StoredMessage } from '../message-row.ts'
import { inBatches } from './in-batches.ts'

/**
 * Without the g flag, `test` keeps no position from one text to the next.
 */
const LEAKED_MARKUP = /<!doctype|<\?xml|<!\[/i

/** Early previews and offline summaries could show the markup of a mail instead of its words. */
export async function repairLeakedMarkup(transaction: Transaction): Promise<void> {
  const messages = transaction.table<StoredMessage, string>('messages')
  const repaired = new Set<string>()
  await inBatches(messages, async (rows) => {
    const stale = rows.filter(hasStaleText)
    for (const { id } of stale) repaired.add(id)
    await messages.bulkPut(stale.map((row) => ({ ...row, snippet: makeSnippet(row) })))
  })
  // Insights from any other source stay, even if their mail was repaired.
  await transaction
    .table<StoredInsight, string>('insights')
    .filter(
      ({ source, mailId, summary }) =>
        source === 'heuristic' && (repaired.has(mailId) || summary.some((line) => LEAKED_MARKUP.test(line)))
    )
    .delete()
}

function hasStaleText({ snippet, text }: StoredMessage): boolean {
  return LEAKED_MARKUP.test(snippet) || isHtmlSource(text ?? '')
}
