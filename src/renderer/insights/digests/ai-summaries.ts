import { useEffect, useSyncExternalStore } from 'react'
import type { Insight } from '../../../shared/insight.ts'
import { db } from '../../store/database.ts'
import { slicesOf } from '../../store/slices.ts'
import { onMailChanged } from '../../sync/mail-underway.ts'
import { stripLinkRefs } from './summary-links.ts'

// A row that scrolls into view must know its summary when it is first drawn, or it would show its subject for a
// frame. So the lines of all summaries are read once, in small steps, and then kept in memory.

const INSIGHTS_AT_ONCE = 500

/** What is counted of an insight. */
export interface InsightFacts {
  readonly isAiSummary: boolean
  readonly isSpam: boolean
  readonly links: number
}

const facts = new Map<string, InsightFacts>()
const summaries = new Map<string, readonly string[]>()
const listeners = new Set<() => void>()
let reading: Promise<void> | undefined
let complete = false

/** The facts of all insights, once `readAll` is through, which may fail. The map changes in place; subscribers hear of it. */
export const insightFacts = { byMailId: facts as ReadonlyMap<string, InsightFacts>, readAll: readOnce, subscribe }

/** The lines that the AI wrote about a mail, as the list shows them. */
export function useAiSummary(mailId: string): readonly string[] | undefined {
  useEffect(() => {
    // What is on the screen doesn't wait for its turn.
    if (!complete) void reread([mailId])
    readOnce().catch(() => {})
  }, [mailId])
  return useSyncExternalStore(subscribe, () => summaries.get(mailId))
}

function subscribe(listener: () => void): () => void {
  listeners.add(listener)
  return () => {
    listeners.delete(listener)
  }
}

function readOnce(): Promise<void> {
  if (!reading) {
    reading = readAll()
    reading.catch((error: unknown) => console.error('[live-query]', error))
  }
  return reading
}

async function readAll(): Promise<void> {
  // Whoever writes an insight writes its mail's row in the same transaction.
  onMailChanged(({ stored, deleted }) => {
    for (const id of deleted) keep(id, undefined)
    if (stored.length > 0) void reread(stored.map(({ id }) => id))
  })
  for (let after: string | undefined = ''; after !== undefined; ) {
    const insights: readonly Insight[] = await db.insights
      .where('mailId')
      .above(after)
      .limit(INSIGHTS_AT_ONCE)
      .toArray()
    for (const insight of insights) keep(insight.mailId, insight)
    after = insights.at(-1)?.mailId
  }
  complete = true
  notify()
}

async function reread(mailIds: readonly string[]): Promise<void> {
  try {
    // A rebuild of the labels writes thousands of rows at once.
    for (const ids of slicesOf(mailIds)) {
      const insights = await db.insights.bulkGet(ids)
      for (const [index, id] of ids.entries()) keep(id, insights[index])
    }
    notify()
  } catch (error) {
    console.error('[live-query]', error)
  }
}

function keep(mailId: string, insight: Insight | undefined): void {
  const lines = insight?.source === 'claude' ? insight.summary.map(stripLinkRefs) : []
  if (insight) facts.set(mailId, { isAiSummary: lines.length > 0, isSpam: insight.isSpam, links: insight.links.length })
  else facts.delete(mailId)
  if (lines.length === 0) summaries.delete(mailId)
  else if (lines.join('\n') !== summaries.get(mailId)?.join('\n')) summaries.set(mailId, lines)
}

function notify(): void {
  for (const listener of listeners) listener()
}
