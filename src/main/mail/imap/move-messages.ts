/*
 * Moves messages to a folder given by its path or its role. The destination is looked up, the
 * transfer runs while the source folder is open, and `transfer` carries the progress from one
 * attempt to the next.
 */
import type { MoveRequest, MoveTarget } from '../../../bridge/mail.ts'
import { ARCHIVE_ROLES } from '../../../shared/archive-folder.ts'
import { serverSaid } from '../../../shared/server-said.ts'
import { UserFacingError } from '../../../shared/user-facing-error.ts'
import { READ_ONLY_MESSAGE } from '../failures.ts'
import { alreadyCopied } from './already-copied.ts'
import { lastRefusal } from './imap-client.ts'
import { assertConnected } from './imap-errors.ts'
import { assertSameNumbering, type ImapSession, withFolder } from './imap-session.ts'
import { type Transfer, transferMessages } from './transfer-messages.ts'

const TARGET_LABEL = { trash: 'Trash', inbox: 'Inbox', junk: 'Junk' } as const

export async function moveMessages(
  session: ImapSession,
  { folder, uids, target, uidValidity }: MoveRequest,
  transfer: Transfer
): Promise<void> {
  // An earlier attempt on a server without MOVE may have left copies behind. They are noted first,
  // so that the transfer knows of them.
  if (transfer.begun && !session.client.capabilities.has('MOVE')) {
    const copied = await alreadyCopied(session, folder, uids, await destinationFor(session, target))
    for (const uid of copied) transfer.copied.add(uid)
  }
  return withFolder(session, folder, async (mailbox) => {
    // Must come before the transfer: under a new numbering these uids would move other messages.
    assertSameNumbering(mailbox, uidValidity)
    const destination = await destinationFor(session, target)
    if (destination === folder) return
    if (await transferMessages(session.client, uids, destination, transfer)) return
    const reason = mailbox.readOnly ? ` ${READ_ONLY_MESSAGE}` : serverSaid(lastRefusal(session.client))
    // The destination may have been renamed or removed since the folders were listed.
    session.folders.forget()
    // A lost connection is reported as such, and not as a refusal by the server.
    assertConnected(session.client)
    throw new UserFacingError(`The server did not move the messages.${reason || ' Please try again.'}`)
  })
}

/**
 * Only the archive is created when it is missing; for the other roles, and for a chosen path that
 * is gone, the move fails.
 */
async function destinationFor({ client, folders }: ImapSession, target: MoveTarget): Promise<string> {
  if (typeof target === 'object') {
    if (await folders.has(client, target.path)) return target.path
    throw new UserFacingError('That folder no longer exists on this account.')
  }
  if (target === 'archive') return folders.findOrCreate(client, ARCHIVE_ROLES, 'Archive')
  const path = await folders.find(client, [target])
  if (path !== undefined) return path
  throw new UserFacingError(`No ${TARGET_LABEL[target]} folder was found on this account.`)
}
