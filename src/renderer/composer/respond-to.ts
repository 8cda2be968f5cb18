import { useUi } from '../state/ui.ts'
import { db } from '../store/database.ts'
import type { MessageRow } from '../store/message-row.ts'
import { getFullMessage } from '../store/messages.ts'
import { newestInConversation } from '../sync/conversation-actions.ts'
import { useCompose } from './compose-store.ts'
import { type ComposerOptions, openComposer } from './open-composer.ts'

/** Answers or forwards the newest message of a row's conversation, and opens the row beside the draft. */
export async function respondTo(row: MessageRow, mode: 'reply' | 'forward', options?: ComposerOptions): Promise<void> {
  const mail = (await newestInConversation(row.id)) ?? (await getFullMessage(db, row.id)) ?? row
  await openComposer(mode, mail, options)
  // The user may have kept what they were writing.
  if (useCompose.getState().draft?.sourceMailId === mail.id) useUi.getState().selectMail(row.id)
}
