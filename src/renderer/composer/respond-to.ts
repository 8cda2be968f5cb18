import { useUi } from '../state/ui.ts'
import { db } from '../store/database.ts'
import type { MessageRow } from '../store/message-row.ts'
import { getFullMessage } from '../store/messages.ts'
import { newestInConversation } from '../sync/conversation-actions.ts'
import { useCompose } from './compose-store.ts'
import { openComposer } from './open-composer.ts'

/** Answers or forwards the newest message of the mail's conversation, but for the unseen ones. */
export async function respondTo(
  mail: MessageRow,
  mode: 'reply' | 'forward',
  unseen?: ReadonlySet<string>,
  options: { readonly all?: boolean } = {}
): Promise<void> {
  const message = (await newestInConversation(mail.id, unseen)) ?? (await getFullMessage(db, mail.id)) ?? mail
  await openComposer(mode, message, options)
  // The user may have kept another draft.
  if (useCompose.getState().draft?.sourceMailId === message.id) useUi.getState().keepOpen(mail.id)
}
