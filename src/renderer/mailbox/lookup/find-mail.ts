import { db } from '../../store/database.ts'
import { INBOX, messageIdentity } from '../../store/mail-identity.ts'
import type { MessageRow } from '../../store/message-row.ts'
import { slicesOf } from '../../store/slices.ts'
import { storedFolders } from '../../store/stored-places.ts'
import { inboxRows } from '../view-rows.ts'
import { readFolder } from './read-folder.ts'
import { joinResults, type MailSearch, type MailSearchResult, searchMail, termsOf, withAnyTerm } from './search-mail.ts'
import { awaitFolderRoles, isSpamOrTrash } from './spam-or-trash.ts'

/** So many are judged in a few milliseconds. */
const ROWS_IN_A_STEP = 500
/** So many are read in a few milliseconds. */
const NEWEST_ROWS = 200

type Censor = (row: MessageRow) => Promise<MessageRow>

/**
 * Searches all stored mail, or one account's, outside Spam and Trash. A message that lies in several folders, as
 * Gmail's do, counts once, by its copy in the inbox. `censor` takes out of a row what no word may be found in.
 */
export async function findMail(search: MailSearch, accountId?: string, censor?: Censor): Promise<MailSearchResult> {
  await awaitFolderRoles()
  const isCandidate = candidateTest(accountId)
  const originals = new WeakMap<MessageRow, MessageRow>()
  const censored = async (rows: readonly MessageRow[], censor: Censor) => {
    const hits = withAnyTerm(rows, search, isCandidate)
    const copies = await Promise.all(hits.map(censor))
    for (const [index, copy] of copies.entries()) originals.set(copy, hits[index] ?? copy)
    return copies
  }

  let result = searchMail([], search)
  for await (const rows of inboxesFirst(accountId, search.after)) {
    const found =
      censor && search.terms.length > 0
        ? searchMail(await censored(rows, censor), search)
        : searchMail(rows, search, isCandidate)
    result = joinResults(result, found, search)
    // Not a timer: while an agent works the window is mostly hidden, and its timers are held back.
    await scheduler.yield()
  }
  return { ...result, matches: result.matches.map((row) => originals.get(row) ?? row) }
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
  const folders = (await storedFolders(db))
    .filter(([owner]) => accountId === undefined || owner === accountId)
    .map(([owner, folder]) => ({ accountId: owner, folder, ...(since !== undefined && { since }) }))

  const inbox = inboxRows.getSnapshot()
  if (inbox?.complete) yield* slicesOf(inbox.conversations.flat(), ROWS_IN_A_STEP)
  const inboxesToRead = inbox?.complete ? [] : folders.filter(({ folder }) => folder === INBOX)
  for (const folder of [...inboxesToRead, ...folders.filter(({ folder }) => folder !== INBOX)]) {
    yield* await readFolder(folder)
  }
}
