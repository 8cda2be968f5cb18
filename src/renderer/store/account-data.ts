import { mentionsAccount } from './assistant-chat.ts'
import type { PelliwickDB } from './database.ts'
import { folderListKey } from './folder-list.ts'
import { storedAccountIds } from './stored-places.ts'

/** Deletes everything that belongs to an account. */
export async function removeAccountData(database: PelliwickDB, accountId: string): Promise<void> {
  const { messages, bodies, syncStates, insights, todos, assistantChats, drafts, mailMetadata, heldMoves, prefs } =
    database
  const tables = [messages, bodies, syncStates, insights, todos, assistantChats, drafts, mailMetadata, heldMoves, prefs]
  await database.transaction('rw', tables, async () => {
    // Every mail's id begins with its account, so that the store deletes them as one range each. Summaries also
    // go where their mail has long been moved.
    const ownMail = `${accountId}:`
    await messages.where('id').startsWith(ownMail).delete()
    await bodies.where('id').startsWith(ownMail).delete()
    await insights.where('mailId').startsWith(ownMail).delete()
    await syncStates.where('accountId').equals(accountId).delete()
    await todos.filter((todo) => todo.accountId === accountId).delete()
    await assistantChats.filter((chat) => mentionsAccount(chat, accountId)).delete()
    await drafts.where('accountId').equals(accountId).delete()
    await mailMetadata.where('accountId').equals(accountId).delete()
    await heldMoves.where('accountId').equals(accountId).delete()
    await prefs.delete(folderListKey(accountId))
  })
}

/** The accounts that have left data behind but are no longer configured. */
export async function orphanedAccountIds(database: PelliwickDB, configured: readonly string[]): Promise<string[]> {
  const { messages, syncStates, drafts, mailMetadata, todos } = database
  const found = new Set<string>()
  for (const table of [messages, syncStates, drafts, mailMetadata]) {
    for (const accountId of await storedAccountIds(table)) found.add(accountId)
  }
  await todos.each(({ accountId }) => {
    if (accountId !== undefined) found.add(accountId)
  })
  return [...found].filter((accountId) => !configured.includes(accountId))
}
