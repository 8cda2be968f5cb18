import type { MailMessage } from '../../shared/mail-message.ts'
import { openComposer } from '../composer/open-composer.ts'
import { useUi } from '../state/ui.ts'
import { db } from '../store/database.ts'
import { getFullMessage } from '../store/messages.ts'

/** Answers or forwards this very message, however many came after it. */
export async function respond(
  message: MailMessage,
  mode: 'reply' | 'forward',
  options: { readonly all?: boolean } = {}
): Promise<void> {
  const hasBody = message.html !== undefined || message.text !== undefined
  const mail = hasBody ? message : ((await getFullMessage(db, message.id)) ?? message)
  const openMail = await db.messages.get(useUi.getState().selectedMailId ?? message.id)
  await openComposer(mode, mail, { ...options, openMail })
}
