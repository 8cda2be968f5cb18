import { fetchNamed, type ListedMessage } from './fetch-messages.ts'
import type { FolderLine } from './folder-line.ts'
import { isConnectionError, isRefusal } from './imap-errors.ts'

/**
 * The sizes of named messages, by which a download is portioned. For one message that they can't read, servers refuse
 * the sizes of all or hang up. It then goes on without them, as where none are told, and the download finds that message.
 */
export async function fetchSizes(
  line: FolderLine,
  uids: readonly number[],
  others: { readonly flags?: true } = {}
): Promise<ListedMessage[]> {
  // A second try tells a line that merely broke.
  for (let tries = 0; tries < 2; tries++) {
    const client = await line.open()
    try {
      return await fetchNamed(client, uids, { size: true, ...others })
    } catch (error) {
      if (isRefusal(error)) break
      if (!isConnectionError(error)) throw error
    }
  }
  return others.flags ? fetchNamed(await line.open(), uids, others) : uids.map((uid) => ({ uid }))
}
