import { singleFlightByKey } from '../../../shared/single-flight.ts'
import { db } from '../../store/database.ts'
import { INBOX, messageIdentity } from '../../store/mail-keys.ts'
import type { MessageRow } from '../../store/message-row.ts'
import { folderRowPages } from '../../store/row-pages.ts'
import { slicesOf } from '../../store/slices.ts'
import { inboxRows } from '../view-rows.ts'
import { joinResults, type MailSearch, type MailSearchResult, searchMail, termsOf } from './search-mail.ts'
import { awaitFolderRoles, isSpamOrTrash } from './spam-or-trash.ts'

/** So many are judged in a few milliseconds. */
const ROWS_IN_A_STEP = 1000

type Folder = Parameters<typeof folderRowPages>[1]

/**
 * Searches all stored mail, or one account's, outside Spam and Trash. A message that lies in several folders, as
 * Gmail's do, counts once, by its copy in the inbox.
 */
export async function findMail(search: MailSearch, accountId?: string): Promise<MailSearchResult> {
  await awaitFolderRoles()
  const seen = new Set<string>()
  const isCandidate = (row: MessageRow) => {
    if ((accountId !== undefined && row.accountId !== accountId) || isSpamOrTrash(row)) return false
    const known = seen.size
    return seen.add(`${row.accountId}\0${messageIdentity(row)}`).size > known
  }

  let result = searchMail([], search)
  for await (const rows of inboxesFirst(accountId, search.after)) {
    result = joinResults(result, searchMail(rows.filter(isCandidate), search), search)
    // Not a timer: while an agent works the window is mostly hidden, and its timers are held back.
    await scheduler.yield()
  }
  return result
}

/** The newest mails that have every word of the query; without one, the newest. */
export async function latestMatching(query: string, limit: number): Promise<readonly MessageRow[]> {
  const { matches, partial } = await findMail({ terms: termsOf(query), limit })
  return partial ? [] : matches
}

async function* inboxesFirst(
  accountId: string | undefined,
  since: number | undefined
): AsyncGenerator<readonly MessageRow[]> {
  const stored = (await db.messages.orderBy('[accountId+folder]').uniqueKeys()) as unknown as [string, string][]
  const folders = stored
    .filter(([owner]) => accountId === undefined || owner === accountId)
    .map(([owner, folder]): Folder => ({ accountId: owner, folder, ...(since !== undefined && { since }) }))

  const inbox = inboxRows.getSnapshot()
  if (inbox?.complete) yield* slicesOf(inbox.conversations.flat(), ROWS_IN_A_STEP)
  const inboxesToRead = inbox?.complete ? [] : folders.filter(({ folder }) => folder === INBOX)
  for (const folder of [...inboxesToRead, ...folders.filter(({ folder }) => folder !== INBOX)]) {
    yield* await readFolder(folder)
  }
}

/** Reading costs far more than judging, so searches that run at once share it. */
const readFolder = singleFlightByKey(async (folder: Folder) => {
  const pages: (readonly MessageRow[])[] = []
  for await (const page of folderRowPages(db, folder)) pages.push(page)
  return pages
}, JSON.stringify)
