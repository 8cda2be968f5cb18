import type { MessageReference } from '../../../bridge/mail.ts'
import type { MailFolder, SpecialUse } from '../../../shared/mail-message.ts'
import { assertConnected } from './imap-errors.ts'
import { type ImapSession, withRefreshedFolder } from './imap-session.ts'

/** Where mail goes most often when it leaves its folder. */
const LIKELY_FOLDERS: readonly (SpecialUse | undefined)[] = ['archive', 'all', 'trash', 'inbox']

/** Where the message with this Message-ID lies now, if the account still has it. */
export async function findMessage(session: ImapSession, messageId: string): Promise<MessageReference | undefined> {
  const folders = await session.folders.refresh(session.client)
  for (const { path } of folders.toSorted((a, b) => likelihood(a) - likelihood(b))) {
    const found = await findInFolder(session, path, messageId)
    if (found) return found
  }
  return undefined
}

/** A folder that can't be opened or searched holds nothing that could be found. */
export async function findInFolder(
  session: ImapSession,
  folder: string,
  messageId: string
): Promise<MessageReference | undefined> {
  const { account, client } = session
  const found = await withRefreshedFolder(session, folder, async ({ uidValidity }) => {
    const uids = await client.search({ header: { 'message-id': messageId } }, { uid: true })
    const uid = uids ? uids.at(-1) : undefined
    return uid === undefined ? undefined : { accountId: account.id, folder, uid, uidValidity: Number(uidValidity) }
  }).catch(() => undefined)
  assertConnected(client)
  return found
}

function likelihood({ specialUse }: MailFolder): number {
  const rank = LIKELY_FOLDERS.indexOf(specialUse)
  return rank === -1 ? LIKELY_FOLDERS.length : rank
}
