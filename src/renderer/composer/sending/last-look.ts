import { answerTo } from '../../insights/replies/answers.ts'
import { useReplyDrafts } from '../../insights/replies/reply-status.ts'
import { syncReplyDrafts } from '../../insights/replies/sync/sync-reply-drafts.ts'
import { useApp } from '../../state/app.ts'
import { db } from '../../store/database.ts'
import { accountOfDraft, type ReplyDraft } from '../../store/reply-draft.ts'
import type { SavedDraft } from '../../store/saved-draft.ts'
import { syncInbox } from '../../sync/sync-all.ts'
import { syncSentFolder } from '../../sync/sync-folders.ts'
import type { ComposeDraft } from '../compose-draft.ts'
import { endAnsweredReply } from '../keep-typed-reply.ts'

/** How long a reply waits for word from the user's other devices and programs. */
const LAST_LOOK_MS = 3000

/** A message of the composer, open or stored. */
type Letter = Pick<SavedDraft, 'id' | 'replyDraftId' | 'sendingSince' | 'maybeSent'>

/**
 * The card of a reply that is about to leave, from there or from the composer. There is none any more when the mail
 * has been dealt with, wherever that was, or when the same reply may have left with another letter.
 */
export async function cardAtLastLook({ id, replyDraftId = '' }: ComposeDraft): Promise<ReplyDraft | undefined> {
  const seen = await db.replyDrafts.get(replyDraftId)
  const accounts = seen ? useApp.getState().accounts : []
  const account = seen && accountOfDraft(seen, accounts)
  await awaitBriefly([
    syncReplyDrafts(),
    account && syncInbox(account.id, { rerunIfBusy: true }),
    // The answer may have left from any of the user's mailboxes.
    ...accounts.map(({ id }) => syncSentFolder(id, { rerunIfBusy: true }))
  ])
  const [card, letters] = await Promise.all([db.replyDrafts.get(replyDraftId), db.drafts.toArray()])
  const others = letters.filter((letter) => letter.id !== id)
  if (!card || useReplyDrafts.getState().sent.has(card.id) || holdBy(others, card.id)) return undefined
  if ((await answerTo(card)) !== 'sent') return card
  await endAnsweredReply(card)
  return undefined
}

/** A server that hangs holds nobody up. */
export async function awaitBriefly(looks: readonly (Promise<void> | undefined)[]): Promise<void> {
  await Promise.race([Promise.all(looks), new Promise((resolve) => setTimeout(resolve, LAST_LOOK_MS))])
}

/** "unsettled": nobody knows whether an earlier try has arrived. */
export function holdBy(letters: readonly (Letter | null)[], replyDraftId: string): 'sending' | 'unsettled' | undefined {
  const own = letters.filter((letter) => letter?.replyDraftId === replyDraftId)
  if (own.some((letter) => letter?.sendingSince !== undefined)) return 'sending'
  return own.some((letter) => letter?.maybeSent) ? 'unsettled' : undefined
}
