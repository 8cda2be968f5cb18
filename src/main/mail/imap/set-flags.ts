/*
 * Turns a change of the seen, flagged and answered marks into IMAP flags and stores them on
 * messages of one folder. The same change is read twice, once for the flags to add and once for
 * those to take off, and each group goes to the server as its own command.
 */
import type { FlagChange } from '../../../bridge/mail.ts'
import { serverSaid } from '../../../shared/server-said.ts'
import { UserFacingError } from '../../../shared/user-facing-error.ts'
import { READ_ONLY_MESSAGE } from '../failures.ts'
import { lastRefusal } from './imap-client.ts'
import { assertSameNumbering, type ImapSession, withFolder } from './imap-session.ts'
import { storeFlags } from './store-flags.ts'

const FLAG_NAMES = [
  ['seen', '\\Seen'],
  ['flagged', '\\Flagged'],
  ['answered', '\\Answered']
] as const

/** The flags that the change sets, or those that it clears. */
export function flagsFor(change: FlagChange, value: boolean): string[] {
  // A mark that the change leaves undefined equals neither true nor false, so it stays as it is on
  // the server.
  return FLAG_NAMES.filter(([name]) => change[name] === value).map(([, flag]) => flag)
}

export function setFlags(
  session: ImapSession,
  folder: string,
  uids: readonly number[],
  change: FlagChange,
  uidValidity: number | undefined
): Promise<void> {
  return withFolder(session, folder, async (mailbox) => {
    assertSameNumbering(mailbox, uidValidity)
    const { client } = session
    // There a server takes flags with a yes, and forgets them.
    if (mailbox.readOnly) throw new UserFacingError(READ_ONLY_MESSAGE)
    // The removal is sent only once the addition has succeeded, and a group without flags counts
    // as stored. When the removal is refused, flags already added stay.
    const stored =
      (await storeFlags(client, uids, 'add', flagsFor(change, true))) &&
      (await storeFlags(client, uids, 'remove', flagsFor(change, false)))
    if (stored) return
    throw new UserFacingError(`Updating messages failed.${serverSaid(lastRefusal(client)) || ' Please try again.'}`)
  })
}
