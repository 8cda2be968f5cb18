import type { PelliwickDB } from './database.ts'
import type { ReplyDraft } from './reply-draft.ts'

/** Every waiting draft, the latest answered mail first. */
export function listReplyDrafts(database: PelliwickDB): Promise<ReplyDraft[]> {
  return database.replyDrafts.orderBy('date').reverse().toArray()
}
