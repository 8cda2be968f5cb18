import type { DigestResult } from '../../bridge/ai.ts'
import type { PelliwickDB } from './database.ts'
import { saveDigestTodos } from './digest-todos.ts'
import { type StoredMessage, toRow } from './message-row.ts'
import { copyTables, leaveForGood, presentCopy } from './next-copy.ts'
import { fileByInsight, saveInsight } from './save-insight.ts'

interface DigestOptions {
  /** Takes back a suggestion that the user hasn't touched. */
  readonly replace: boolean
  /** Their count when the summary was asked for. */
  readonly discoveries: number
}

/**
 * Stores what was found out about a mail. It may have been moved since: then its present copy gets it, or the row
 * that an undo would bring back, or the next copy. Answers false where the AI's summary stays because an offline
 * one came.
 */
export function saveDigest(
  database: PelliwickDB,
  message: StoredMessage,
  { insight, todos }: DigestResult,
  { replace, discoveries }: DigestOptions
): Promise<boolean> {
  const { messages, heldMoves, mailMetadata, insights, prefs } = database
  return database.transaction('rw', [...copyTables(database), prefs], async () => {
    const own = await messages.get(message.id)
    const held = own ? undefined : await heldMoves.filter(({ id }) => id === message.id).first()
    const cached = own ?? (held ? undefined : await presentCopy(database, toRow(message)))
    const remembered = cached || held ? undefined : await mailMetadata.get(message.id)
    const row = cached ?? held?.row ?? remembered?.row ?? toRow(message)
    const previous = remembered?.insight ?? (await insights.get(row.id))
    if (insight.source === 'heuristic' && previous?.source === 'claude') return false
    if (remembered && previous) await insights.put(previous)
    await saveDigestTodos(database, row, todos, { replace })
    const answer = { ...insight, mailId: row.id }
    if (cached) {
      await saveInsight(database, answer, discoveries)
      return true
    }
    const filed = (await fileByInsight(database, answer, row, discoveries)) ?? row
    if (held) await heldMoves.put({ ...held, row: filed })
    else await leaveForGood(database, [filed])
    return true
  })
}
