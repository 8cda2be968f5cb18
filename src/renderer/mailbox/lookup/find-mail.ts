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
/** So many are read in a few milliseconds. */
const NEWEST_ROWS = 200

type Folder = Parameters<typeof folderRowPages>[1]

/**
 * Searches all stored mail, or one account's, outside Spam and Trash. A message that lies in several folders, as
 * Gmail's do, counts once, by its copy in the inbox.
 */
export async function findMail(search: MailSearch, accountId?: string): Promise<MailSearchResult> {
  await awaitFolderRoles()
  const isCandidate = candidateTest(accountId)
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
  const search = { terms: termsOf(query), limit }
  await awaitFolderRoles()
  // Mostly the newest mail has enough of them, and no archive has to be read.
  const recent = searchMail((await newestRows()).filter(candidateTest()), search)
  const { matches, partial } = recent.total >= limit && !recent.partial ? recent : await findMail(search)
  return partial ? [] : matches
}

/** Passes each message once: the copy that it is shown first. */
function candidateTest(accountId?: string): (row: MessageRow) => boolean {
  const seen = new Set<string>()
  return (row: MessageRow) => {
    if ((accountId !== undefined && row.accountId !== accountId) || isSpamOrTrash(row)) return false
    const known = seen.size
    return seen.add(`${row.accountId}\0${messageIdentity(row)}`).size > known
  }
}

/** The inbox's first. The oldest moment stays out, as not all copies of its messages may be among them. */
async function newestRows(): Promise<readonly MessageRow[]> {
  const rows = await db.messages.orderBy('date').reverse().limit(NEWEST_ROWS).toArray()
  return rows
    .filter(({ date }) => date !== rows.at(-1)?.date)
    .toSorted((a, b) => Number(b.folder === INBOX) - Number(a.folder === INBOX))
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
