/*
 * Turns the account's labels into the folders that the app lists, with the label's id as the path.
 * System labels stay only if the table gives them a special use, while the user's own labels all
 * stay. All Mail is added at the end.
 */
import { ALL_MAIL } from '../../../shared/gmail-labels.ts'
import type { MailFolder, SpecialUse } from '../../../shared/mail-message.ts'
import { labelsSchema } from './api-schemas.ts'
import type { GmailSession } from './gmail-session.ts'

/** The system labels that people know as folders. */
const SPECIAL_USE: ReadonlyMap<string, SpecialUse> = new Map([
  ['INBOX', 'inbox'],
  ['SENT', 'sent'],
  ['DRAFT', 'drafts'],
  ['TRASH', 'trash'],
  ['SPAM', 'junk'],
  ['STARRED', 'flagged']
])

export async function listFolders(session: GmailSession): Promise<MailFolder[]> {
  const { labels } = await session.get(labelsSchema, '/labels')
  const folders = labels.flatMap(({ id, name, type }): MailFolder[] => {
    const specialUse = type === 'system' ? SPECIAL_USE.get(id) : undefined
    // Drops system labels such as UNREAD, which mark a message's state.
    if (type === 'system' && !specialUse) return []
    return [{ path: id, name, delimiter: '/', ...(specialUse && { specialUse }) }]
  })
  return [...folders, { path: ALL_MAIL, name: 'All Mail', delimiter: '/', specialUse: 'all' }]
}
