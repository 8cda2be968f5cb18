/*
 * Finds an account's folders by their sync states, so a folder without one is never looked at.
 */
import type { PelliwickDB } from './database.ts'
import { INBOX } from './mail-identity.ts'
import { deleteWithInsights } from './messages.ts'
import { copyTables } from './next-copy.ts'

/** Deletes the copies of an account's folders that aren't among these any more: renamed or deleted elsewhere. */
export async function forgetGoneFolders(
  database: PelliwickDB,
  accountId: string,
  paths: ReadonlySet<string>
): Promise<void> {
  const { messages, syncStates } = database
  const states = await syncStates.where('accountId').equals(accountId).toArray()
  // An empty `paths` would drop every folder but the inbox.
  for (const { folder } of states.filter(({ folder }) => folder !== INBOX && !paths.has(folder))) {
    // Rows and sync state go together: if one folder fails, its state remains and the next call
    // finds it again.
    await database.transaction('rw', [...copyTables(database), syncStates], async () => {
      const ids = await messages.where('[accountId+folder]').equals([accountId, folder]).primaryKeys()
      await deleteWithInsights(database, ids)
      await syncStates.delete([accountId, folder])
    })
  }
}
