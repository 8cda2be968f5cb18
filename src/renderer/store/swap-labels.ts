import type { Table } from 'dexie'
import type { DiscoverLabelsResult } from '../../bridge/ai.ts'
import { MAX_LABELS_PER_MAIL } from '../../shared/ai-limits.ts'
import type { PelliwickDB } from './database.ts'
import type { StoredInsight } from './insight-row.ts'
import { labelsSignature, noteDiscovery } from './labels.ts'
import type { MessageRow } from './message-row.ts'
import { slicesOf } from './slices.ts'

interface LabelSwap extends DiscoverLabelsResult {
  /** The mails that were sent; no other is filed. */
  readonly sampleIds: readonly string[]
  /** Of the labels when the discovery began. */
  readonly signature: string
}

/** Puts discovered labels in the place of all others. False, and nothing is done, when those have changed meanwhile. */
export function swapLabels(database: PelliwickDB, swap: LabelSwap): Promise<boolean> {
  const { labels, prefs, messages, insights, mailMetadata, heldMoves } = database
  return database.transaction('rw', [labels, prefs, messages, insights, mailMetadata, heldMoves], async () => {
    if ((await labelsSignature(database)) !== swap.signature) return false
    const oldIds = await labels.toCollection().primaryKeys()
    await labels.bulkDelete(oldIds)
    await labels.bulkPut(swap.labels)
    // The new ids too: mail still bears those of labels that were deleted by hand.
    await stripLabels(database, [...new Set([...oldIds, ...swap.labels.map(({ id }) => id)])])
    await fileSample(database, swap)
    await noteDiscovery(database, {
      generatedAt: Date.now(),
      sampleSize: swap.sampleIds.length,
      ...(oldIds.length > 0 && { rebuilt: true })
    })
    return true
  })
}

/** Takes these ids, and every mark of an earlier discovery, from wherever a mail is kept or may come back from. */
async function stripLabels(
  { messages, insights, mailMetadata, heldMoves }: PelliwickDB,
  ids: readonly string[]
): Promise<void> {
  const others = (labels: readonly string[]) => labels.filter((id) => !ids.includes(id))
  const bareRow = ({ discoveredLabels: _, ...row }: MessageRow): MessageRow => ({ ...row, labels: others(row.labels) })
  const bareInsight = (insight: StoredInsight): StoredInsight => ({
    ...insight,
    labels: others(insight.labels),
    ...(insight.addedLabels && { addedLabels: others(insight.addedLabels) })
  })
  const ofRow = { 'row.labels': ids, 'row.discoveredLabels': 'any' } as const

  await rewrite(messages, { labels: ids, discoveredLabels: 'any' }, bareRow)
  await rewrite(insights, { labels: ids }, bareInsight)
  await rewrite(heldMoves, ofRow, (move) => ({ ...move, row: bareRow(move.row) }))
  await rewrite(mailMetadata, { ...ofRow, 'insight.labels': ids }, (remembered) => ({
    ...remembered,
    row: bareRow(remembered.row),
    ...(remembered.insight && { insight: bareInsight(remembered.insight) })
  }))
}

/**
 * Changes the records that stand in an index under one of the given values. All mail waits for this transaction,
 * so no other record is read. `change` takes a record out of these indexes, and none is met twice.
 */
async function rewrite<Stored, Key, Inserted>(
  table: Table<Stored, Key, Inserted>,
  valuesByIndex: Readonly<Record<string, readonly string[] | 'any'>>,
  change: (record: Stored) => Inserted
): Promise<void> {
  for (const [index, values] of Object.entries(valuesByIndex)) {
    // `anyOf` would walk a cursor, one request for each record.
    const queries = values === 'any' ? [table.orderBy(index)] : values.map((value) => table.where(index).equals(value))
    for (const query of queries) {
      for (const keys of slicesOf(await query.primaryKeys())) {
        const records = await table.bulkGet(keys)
        await table.bulkPut(records.filter((record) => record !== undefined).map(change))
      }
    }
  }
}

async function fileSample({ messages }: PelliwickDB, { labels, assignments, sampleIds }: LabelSwap): Promise<void> {
  const assigned = new Map(assignments.map(({ mailId, labels }) => [mailId, labels]))
  const isNew = (id: string) => labels.some((label) => label.id === id)
  const rows = await messages.bulkGet(sampleIds.filter((id) => assigned.has(id)))
  await messages.bulkPut(
    rows
      .filter((row) => row !== undefined)
      .flatMap((row) => {
        const discoveredLabels = [...new Set(assigned.get(row.id))].filter(isNew).slice(0, MAX_LABELS_PER_MAIL)
        if (discoveredLabels.length === 0) return []
        return [{ ...row, labels: [...row.labels, ...discoveredLabels], discoveredLabels }]
      })
  )
}
