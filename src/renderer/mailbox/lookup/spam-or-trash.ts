import { useApp } from '../../state/app.ts'
import type { MessageRow } from '../../store/message-row.ts'
import { messageRole } from '../conversations.ts'
import { folderRole, hasFolderList, loadFolders } from '../folders.ts'
import { folderName } from './lookup-words.ts'

/** A server that hangs must not hold a lookup up. */
const FOLDER_LIST_PATIENCE_MS = 5000

const HIDDEN_FOLDER_NAME =
  /^(?:spam|junk(?: e-?mail)?|bulk mail|trash|bin|deleted(?: items| messages)?|垃圾邮件|垃圾箱|已删除|废件箱)$/i

/** By the folder's role, and where it has none, by its name. `awaitFolderRoles` comes first. */
export function isSpamOrTrash(row: MessageRow): boolean {
  const role = messageRole(row, folderRole)
  return role ? role === 'junk' || role === 'trash' : HIDDEN_FOLDER_NAME.test(folderName(row.folder).trim())
}

/** Right after the start no folder list is there, and nothing else tells that "Papierkorb" is the Trash. */
export async function awaitFolderRoles(): Promise<void> {
  const missing = useApp.getState().accounts.filter(({ id }) => !hasFolderList(id))
  if (missing.length === 0) return
  await Promise.race([
    Promise.all(missing.map(({ id }) => loadFolders(id))),
    new Promise((resolve) => setTimeout(resolve, FOLDER_LIST_PATIENCE_MS))
  ])
}
