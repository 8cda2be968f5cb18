import { isUnsent } from '../../../shared/account-sync.ts'
import { db } from '../../store/database.ts'
import { isEdited, type ReplyDraft } from '../../store/reply-draft.ts'

type Keeper = (reply: ReplyDraft) => Promise<void>

let keep: Keeper = async () => {}

/** Says who takes in what was typed for a reply that another device has ended. */
export function keepTypedWordsWith(keeper: Keeper): void {
  keep = keeper
}

/** Comes before other devices' deletions are carried out: whoever made them had never seen what is unsent here. */
export async function rescueTypedWords(items: readonly { readonly key: string; readonly deleted: boolean }[]) {
  const drafts = await db.replyDrafts.bulkGet(items.filter(({ deleted }) => deleted).map(({ key }) => key))
  for (const draft of drafts) if (draft && !draft.pulled && isEdited(draft) && isUnsent(draft)) await keep(draft)
}
