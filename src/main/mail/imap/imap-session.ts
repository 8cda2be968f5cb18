import type { ImapFlow, MailboxLockObject, MailboxObject } from 'imapflow'
import type { MailAccount } from '../../../shared/mail-account.ts'
import { UserFacingError } from '../../../shared/user-facing-error.ts'
import { GONE_MESSAGE } from '../failures.ts'
import type { AccountFolders } from './account-folders.ts'
import { assertConnected } from './imap-errors.ts'

/** What a command works with: the account's one connection, which is its own until it ends. */
export interface ImapSession {
  readonly account: MailAccount
  readonly client: ImapFlow
  readonly folders: AccountFolders
  /** The connection that takes the place of a lost one. */
  readonly reconnect: () => Promise<ImapFlow>
  /**
   * Begins work that nobody waits for and that may fail, unless other operations wait for their turn. The next one
   * begins after it; this one must send no more commands.
   */
  readonly meanwhile: (work: () => Promise<void>) => void
  /** Whether other operations wait for their turn. */
  readonly isAwaited: () => boolean
}

/** Runs a task on an open folder. One that is still open from before isn't opened again. */
export async function withFolder<Result>(
  { client, folders }: ImapSession,
  path: string,
  task: (mailbox: MailboxObject) => Promise<Result>
): Promise<Result> {
  let lock: MailboxLockObject
  try {
    lock = await client.getMailboxLock(path)
  } catch (error) {
    folders.forget()
    throw error
  }
  try {
    if (!client.mailbox) throw new UserFacingError(`The folder "${path}" could not be opened.`)
    return await task(client.mailbox)
  } finally {
    lock.release()
  }
}

/** The same for tasks that look for new mail: of a folder that stays open, servers tell it only when asked. */
export function withRefreshedFolder<Result>(
  session: ImapSession,
  path: string,
  task: (mailbox: MailboxObject) => Promise<Result>
): Promise<Result> {
  const { client } = session
  const wasOpen = client.mailbox && client.mailbox.path === path
  return withFolder(session, path, async (mailbox) => {
    if (wasOpen) {
      await client.noop()
      assertConnected(client)
    }
    return task(mailbox)
  })
}

/** After a renumbering the same numbers mean other messages. */
export function assertSameNumbering(mailbox: MailboxObject, uidValidity: number | undefined): void {
  if (uidValidity !== undefined && uidValidity !== Number(mailbox.uidValidity)) throw new UserFacingError(GONE_MESSAGE)
}
