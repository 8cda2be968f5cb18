import type { FetchMessageObject, FetchQueryObject, ImapFlow } from 'imapflow'
import { formatUids } from '../../../shared/uid-set.ts'
import { isUserFacingError, UserFacingError } from '../../../shared/user-facing-error.ts'

/**
 * The messages of a range of UIDs, each once: servers may split a message's row, and add rows for messages
 * whose flags have just changed.
 */
export async function fetchMessages(
  client: ImapFlow,
  range: string,
  query: FetchQueryObject
): Promise<FetchMessageObject[]> {
  const messages = new Map<number, FetchMessageObject>()
  for (const row of await client.fetchAll(range, { uid: true, ...query }, { uid: true })) {
    messages.set(row.uid, { ...messages.get(row.uid), ...row })
  }
  return [...messages.values()]
}

/** What a server tells of a message; some are silent on one that they list. */
export type ListedMessage = Pick<FetchMessageObject, 'uid' | 'size' | 'flags'>

/** Named messages in the order of their names. */
export async function fetchNamed(
  client: ImapFlow,
  uids: readonly number[],
  query: FetchQueryObject
): Promise<ListedMessage[]> {
  if (uids.length === 0) return []
  const messages = new Map((await fetchMessages(client, formatUids(uids), query)).map((item) => [item.uid, item]))
  return uids.map((uid) => messages.get(uid) ?? { uid })
}

export interface MessageSource {
  readonly uid: number
  readonly source: Buffer
  readonly flags: ReadonlySet<string>
  readonly internalDate?: Date | string | undefined
}

/** Whole messages as they arrive. No command may be sent before the last has come. */
export async function* streamSources(client: ImapFlow, uids: readonly number[]): AsyncGenerator<MessageSource> {
  if (uids.length === 0) return
  // Servers may tell of one message in several rows.
  const parts = new Map<number, FetchMessageObject>()
  const query = { uid: true, flags: true, source: true, internalDate: true }
  for await (const row of client.fetch(formatUids(uids), query, { uid: true })) {
    const item = { ...parts.get(row.uid), ...row }
    const { uid, source, flags, internalDate } = item
    parts.set(uid, item)
    if (!source || !flags) continue
    parts.delete(uid)
    yield { uid, source, flags, internalDate }
  }
}

const FOLDER_CHANGED_MESSAGE = 'The folder changed while checking its messages. Refresh to try again.'

/** A message that was listed a moment ago and doesn't come: someone else is changing the folder. */
export function folderChanged(): never {
  throw new UserFacingError(FOLDER_CHANGED_MESSAGE)
}

/** Lets a task that only reads start over once when mail is deleted under its hands. */
export async function againIfFolderChanged<Result>(task: () => Promise<Result>): Promise<Result> {
  try {
    return await task()
  } catch (error) {
    if (!isUserFacingError(error) || error.message !== FOLDER_CHANGED_MESSAGE) throw error
    return task()
  }
}
