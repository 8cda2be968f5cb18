import { singleFlight } from '../../shared/single-flight.ts'
import { answerTo } from '../insights/replies/answers.ts'
import { removeReplyDraft } from '../insights/replies/reply-queue.ts'
import { useReplyDrafts } from '../insights/replies/reply-status.ts'
import { syncReplyDrafts } from '../insights/replies/sync/sync-reply-drafts.ts'
import { awaitFolderRoles } from '../mailbox/lookup/spam-or-trash.ts'
import { db } from '../store/database.ts'
import type { ReplyDraft } from '../store/reply-draft.ts'
import { listReplyDrafts } from '../store/reply-drafts.ts'

/** Removes the drafts of mail that has its answer, from here or from any other program. Answers how many. */
export function dropAnsweredDrafts(): Promise<number> {
  return run({ rerunIfBusy: true })
}

const run = singleFlight(async (): Promise<number> => {
  if ((await answeredDrafts()).length === 0) return 0
  // One that an answer to later mail would end may have words by now, typed on another device.
  await syncReplyDrafts()
  const answered = await answeredDrafts()
  for (const { id } of answered) await removeReplyDraft(id)
  return answered.length
})

async function answeredDrafts(): Promise<readonly ReplyDraft[]> {
  const drafts = await listReplyDrafts(db)
  if (drafts.length > 0) await awaitFolderRoles()
  const { sent } = useReplyDrafts.getState()
  const answers = await Promise.all(drafts.map((draft) => sent.has(draft.id) || answerTo(draft)))
  return drafts.filter((_, index) => answers[index] === true || answers[index] === 'sent')
}
