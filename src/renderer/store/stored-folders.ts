import type { PelliwickDB } from './database.ts'
import type { MessageRow } from './message-row.ts'

/** The folders that have rows. Asking for the index's unique keys would walk through all rows; this jumps. */
export async function* storedFolders(database: PelliwickDB): AsyncGenerator<Pick<MessageRow, 'accountId' | 'folder'>> {
  for (let from: readonly [string, string] = ['', '']; ; ) {
    const row: MessageRow | undefined = await database.messages.where('[accountId+folder]').aboveOrEqual(from).first()
    if (!row) return
    yield { accountId: row.accountId, folder: row.folder }
    from = [row.accountId, `${row.folder}\0`]
  }
}
