import type { MailMessage } from '../../shared/mail-message.ts'
import { openComposer } from '../composer/open-composer.ts'
import { db } from '../store/database.ts'
import { getFullMessage } from '../store/messages.ts'

/** Answers or forwards this very message, however many came after it. */
export async function respond(
  message: MailMessage,
  mode: 'reply' | 'forward',
  options: { readonly all?: boolean } = {}
): Promise<void> {
  const hasBody = message.html !== undefined || message.text !== undefined
  await openComposer(mode, hasBody ? message : ((await getFullMessage(db, message.id)) ?? message), options)
}
