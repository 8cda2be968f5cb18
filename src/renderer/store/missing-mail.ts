import type { SyncResult } from '../../bridge/mail.ts'
import { makeGmailMailId, makeMailId } from '../../shared/mail-ids.ts'
import type { MailMessage } from '../../shared/mail-message.ts'
import type { PelliwickDB } from './database.ts'
import { isGmailCheckpoint, type MissingMail, type SyncState } from './sync-state.ts'

const GIVE_UP_AFTER_MS = 7 * 24 * 3_600_000
const RECENTLY_MS = 120_000

type Answer = Pick<SyncResult, 'messages' | 'missed'>

/** Adds to a new checkpoint what an answer leaves missing. A message that is stored here already isn't. */
export async function withMissing<Checkpoint extends SyncState>(
  { messages }: PelliwickDB,
  checkpoint: Checkpoint,
  answer: Answer,
  known: readonly MissingMail[] = [],
  isNews: (id: string) => boolean = () => false
): Promise<Checkpoint> {
  const { accountId, folder, uidValidity } = checkpoint
  const { missed = [] } = answer
  const rowIds = missed.map(({ id }) =>
    isGmailCheckpoint(checkpoint)
      ? makeGmailMailId(accountId, folder, id)
      : makeMailId(accountId, folder, uidValidity, Number(id))
  )
  const cached = await messages.bulkGet(rowIds)
  const unstored = missed.map((entry, index) => (cached[index] ? { ...entry, reason: 'gone' as const } : entry))
  const missing = nextMissing(known, { ...answer, missed: unstored }, Date.now(), isNews)
  return missing.length === 0 ? checkpoint : { ...checkpoint, missing }
}

/** It is asked for at the next look, then ever more rarely; what was asked last stands last. */
export function nextMissing(
  known: readonly MissingMail[],
  { messages, missed = [] }: Answer,
  now: number,
  isNews: (id: string) => boolean
): MissingMail[] {
  const settled = new Set([...messages.map(missingId), ...missed.map(({ id }) => id)])
  const before = new Map(known.map((entry) => [entry.id, entry]))
  return [
    ...known.filter(({ id }) => !settled.has(id)),
    ...missed
      .filter(({ reason }) => reason !== 'gone')
      .map(({ id, reason }) => {
        const { since, ...rest } = before.get(id) ?? { since: now, isNews: isNews(id) }
        const waited = Math.max(0, now - since)
        const hopeless = reason === 'unusable' || waited > GIVE_UP_AFTER_MS
        return { id, since, isNews: rest.isNews, ...(!hopeless && { askAt: now + waited }) }
      })
  ]
}

/** The ids of what a look that began at that time asks for again: everything when the user waits for it. */
export function dueMissing(missing: readonly MissingMail[] = [], time: number, userWaits = false): string[] {
  return missing
    .filter(({ since, askAt }) => askAt !== undefined && since < time && (userWaits || askAt < time))
    .map(({ id }) => id)
}

/**
 * When to look again for what was asked for in vain since that time. After a while the usual looks are enough, but
 * at first a server's trouble is often one of seconds.
 */
export function earlyRetry(missing: readonly MissingMail[], time: number): number | undefined {
  const recent = missing.flatMap(({ since, askAt }) =>
    askAt !== undefined && askAt >= time && time - since < RECENTLY_MS ? [askAt] : []
  )
  return recent.length > 0 ? Math.min(...recent) : undefined
}

export function missingId({ uid, gmailMessageId = String(uid) }: Pick<MailMessage, 'uid' | 'gmailMessageId'>): string {
  return gmailMessageId
}
