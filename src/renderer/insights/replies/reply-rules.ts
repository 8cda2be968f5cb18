import { isMadeUpMessageId } from '../../store/mail-identity.ts'

/** The host of Message-IDs that are made up on this computer, for mail that never came from a server. */
const LOCAL_ID_HOST = 'local.pelliwick.invalid'

/** Whether replies can be threaded on the Message-ID, here and on the user's other devices. */
export function hasThreadableMessageId(messageId: string): boolean {
  const id = messageId.trim().toLowerCase()
  return id !== '' && !isMadeUpMessageId(id) && !id.endsWith(`@${LOCAL_ID_HOST}>`)
}

/** Whether a text still has a placeholder such as "[date]" for the user to fill in. */
export function hasReplyBlanks(text: string): boolean {
  return /\[[^[\]\n]{1,120}\]/.test(text)
}
