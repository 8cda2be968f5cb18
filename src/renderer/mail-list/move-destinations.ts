import { isMoveDestination, type OrderedFolder } from '../mailbox/folder-order.ts'
import type { MessageRow } from '../store/message-row.ts'

type Placed = Pick<MessageRow, 'accountId' | 'folder' | 'gmailMessageId'>

/** The account that all rows belong to; folders can only be offered for one. */
export function sharedAccount(rows: readonly Placed[]): string | undefined {
  const accountId = rows[0]?.accountId
  return rows.every((row) => row.accountId === accountId) ? accountId : undefined
}

/** Where the rows can go; not where they all lie already. */
export function moveDestinations(folders: readonly OrderedFolder[], rows: readonly Placed[]): readonly OrderedFolder[] {
  const source = rows[0]?.folder
  const allThere = rows.every(({ folder }) => folder === source)
  // Gmail fills Sent by itself.
  const onGmail = rows.some(({ gmailMessageId }) => gmailMessageId !== undefined)
  return folders
    .filter((folder) => isMoveDestination(folder) && !(allThere && folder.path === source))
    .filter(({ specialUse }) => !(onGmail && specialUse === 'sent'))
}
