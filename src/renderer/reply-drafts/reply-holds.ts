import { useCompose } from '../composer/compose-store.ts'
import { flushDraftPersistence } from '../composer/draft-persistence.ts'
import { holdBy } from '../composer/sending/last-look.ts'
import { type ReplyBusy, useReplyDrafts } from '../insights/replies/reply-status.ts'
import { db } from '../store/database.ts'
import type { ReplyDraft } from '../store/reply-draft.ts'
import { useLiveQuery } from '../store/use-live-query.ts'

/** What keeps a reply from every action. */
export type ReplyHold = ReplyBusy | ReturnType<typeof holdBy>

export function useReplyHold(id: string): ReplyHold | undefined {
  const busy = useReplyDrafts(({ busy }) => busy[id])
  const open = useCompose(({ draft }) => holdBy([draft], id))
  const stored = useLiveQuery(`reply hold ${id}`, async () => holdBy(await db.drafts.toArray(), id))
  return busy ?? open ?? stored
}

/**
 * Hands the draft to `use` if it is still waiting and nothing holds it. `use` begins in the same step as that
 * look, so a busy mark that it sets first keeps every other action out.
 */
export async function ifFree<Result>(
  id: string,
  use: (draft: ReplyDraft) => Result | Promise<Result>
): Promise<Result | undefined> {
  await flushDraftPersistence()
  const [draft, letters] = await db.transaction('r', db.replyDrafts, db.drafts, () =>
    Promise.all([db.replyDrafts.get(id), db.drafts.toArray()])
  )
  const { busy, sent } = useReplyDrafts.getState()
  const held = busy[id] || sent.has(id) || holdBy([...letters, useCompose.getState().draft], id)
  return draft && !held ? use(draft) : undefined
}

export function freeDraft(id: string): Promise<ReplyDraft | undefined> {
  return ifFree(id, (draft) => draft)
}

/** Does the work on the draft as it is now, if it is free, and keeps it busy meanwhile. */
export function whileBusy<Result>(
  id: string,
  state: ReplyBusy,
  work: (draft: ReplyDraft) => Promise<Result>
): Promise<Result | undefined> {
  const { setBusy } = useReplyDrafts.getState()
  return ifFree(id, (draft) => {
    setBusy(id, state)
    return work(draft).finally(() => setBusy(id, null))
  })
}
