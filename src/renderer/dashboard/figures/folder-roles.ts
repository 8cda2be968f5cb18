/*
 * Tells the role of a folder, with the server's list before the patterns below, which know common
 * names in English, German, French and Chinese.
 */
import type { SpecialUse } from '../../../shared/mail-message.ts'
import { type FolderLists, readyFolders } from '../../mailbox/folders.ts'
import { INBOX } from '../../store/mail-identity.ts'

const SENT_NAME = /^(?:sent(?: items| mail)?|\[gmail\]\/sent mail|gesendet|envoy[ée]s|已发送)$/i
const DRAFTS_NAME = /^(?:drafts?|\[gmail\]\/drafts|entw[üu]rfe|brouillons|草稿箱?)$/i
const TRASH_NAME = /^(?:trash|deleted(?: items| messages)?|bin|\[gmail\]\/trash|papierkorb|corbeille|已删除)$/i
const JUNK_NAME = /^(?:junk(?:[- ]?e?-?mail)?|spam|\[gmail\]\/spam|垃圾邮件)$/i

/**
 * The patterns match the whole path, so Work/Sent gets no role from its name, while Sent Items
 * does, in upper or lower case.
 */
const ROLES_BY_NAME: readonly (readonly [RegExp, SpecialUse])[] = [
  [SENT_NAME, 'sent'],
  [DRAFTS_NAME, 'drafts'],
  [TRASH_NAME, 'trash'],
  [JUNK_NAME, 'junk']
]

/** What the server says a folder is for, else what its name tells: without a connection there is no folder list. */
export function inferFolderRole(accountId: string, folder: string, folderLists: FolderLists): SpecialUse | undefined {
  if (folder === INBOX) return 'inbox'
  const listed = readyFolders(folderLists, accountId).find(({ path }) => path === folder)
  // A listed folder without a role is judged by name too.
  return listed?.specialUse ?? ROLES_BY_NAME.find(([name]) => name.test(folder))?.[1]
}
