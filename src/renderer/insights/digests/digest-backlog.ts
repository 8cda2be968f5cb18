import { useApp } from '../../state/app.ts'
import { db } from '../../store/database.ts'
import { newestInInbox } from '../../store/messages.ts'
import { enqueueDigests } from './digest-queue.ts'
import { needsDigest } from './needs-digest.ts'

const BACKLOG_DIGEST_LIMIT = 30

/** Queues the newest inbox mail that still waits for its summary. */
export async function digestBacklog(): Promise<void> {
  const newest = await Promise.all(
    useApp.getState().accounts.map(({ id }) => newestInInbox(db, id, BACKLOG_DIGEST_LIMIT).toArray())
  )
  const ids = newest
    .flat()
    .sort((a, b) => b.date - a.date)
    .slice(0, BACKLOG_DIGEST_LIMIT)
    .map(({ id }) => id)
  const insights = await db.insights.bulkGet(ids)
  enqueueDigests(ids.filter((_, index) => needsDigest(insights[index])))
}
