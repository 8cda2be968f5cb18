import type { Insight } from '../../shared/insight.ts'
import { categorizeMail } from './categorize-mail.ts'
import type { PelliwickDB } from './database.ts'
import { discoveryCount } from './labels.ts'
import type { MessageRow } from './message-row.ts'

/**
 * Stores a mail's summary with its effect on the mail's labels and category. The labels of an earlier summary
 * go; those that the user set stay. Discovered labels stay beside an offline summary and give way to AI's.
 *
 * `discoveries` is their count when the summary was asked for. After another, its label ids mean something else.
 */
export async function saveInsight(database: PelliwickDB, answer: Insight, discoveries?: number): Promise<void> {
  await database.transaction('rw', database.insights, database.messages, database.prefs, async () => {
    const row = await database.messages.get(answer.mailId)
    const filed = await fileByInsight(database, answer, row, discoveries)
    // Also where nothing of it changes: lists follow the rows, and show the summary with them.
    if (filed) await database.messages.put(filed)
  })
}

/** Stores the summary alone, and answers the row as it is to be now. Runs in the caller's transaction. */
export async function fileByInsight(
  database: PelliwickDB,
  answer: Insight,
  row: MessageRow | undefined,
  discoveries?: number
): Promise<MessageRow | undefined> {
  const outdated = discoveries !== undefined && discoveries !== (await discoveryCount(database))
  const insight = outdated ? { ...answer, labels: [] } : answer
  const previous = await database.insights.get(insight.mailId)

  const takenBack = new Set([...(previous?.addedLabels ?? previous?.labels ?? []), ...(row?.discoveredLabels ?? [])])
  const kept = (row?.labels ?? []).filter((label) => !takenBack.has(label))
  const addedLabels = insight.labels.filter((label) => !kept.includes(label))
  await database.insights.put({ ...insight, addedLabels })
  if (!row) return undefined

  const byAi = insight.source === 'claude'
  const { discoveredLabels = [], ...rest } = row
  // One that the user took off the mail must not come back.
  const discovered = byAi && !outdated ? [] : discoveredLabels.filter((label) => row.labels.includes(label))
  return {
    ...rest,
    category: byAi ? categorizeMail(row, insight.category) : row.category,
    labels: [...new Set([...kept, ...discovered, ...insight.labels])],
    ...(discovered.length > 0 && { discoveredLabels: discovered })
  }
}
