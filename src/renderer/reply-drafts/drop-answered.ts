import { singleFlight } from '../../shared/single-flight.ts'
import { answerTo } from '../insights/replies/answers.ts'
import { removeReplyDraft } from '../insights/replies/reply-queue.ts'
import { useReplyDrafts } from '../insights/replies/reply-status.ts'
import { awaitFolderRoles } from '../mailbox/lookup/spam-or-trash.ts'
import { db } from '../store/database.ts'
import { listReplyDrafts } from '../store/reply-drafts.ts'

/** Removes the drafts of mail that has its answer, from here or from any other program. Answers how many. */
export function dropAnsweredDrafts(): Promise<number> {
  return run({ rerunIfBusy: true })
}

const run = singleFlight(async (): Promise<number> => {
  const drafts = await listReplyDrafts(db)
  if (drafts.length > 0) await awaitFolderRoles()
  let dropped = 0
  for (const draft of drafts) {
    if (!useReplyDrafts.getState().sent.has(draft.id) && (await answerTo(draft)) !== 'sent') continue
    await removeReplyDraft(draft.id)
    dropped++
  }
  return dropped
})
