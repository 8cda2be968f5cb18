/** Gmail has labels where others have folders; this folder of ours holds all that isn't thrown away. */
export const ALL_MAIL = 'ALL_MAIL'

/** What lies in Trash or Spam keeps its labels, but lies nowhere else. */
const SET_ASIDE = ['TRASH', 'SPAM']

/** Whether a message with these labels lies in the folder. */
export function gmailFolderContains(folder: string, labelIds: readonly string[]): boolean {
  if (!SET_ASIDE.includes(folder) && SET_ASIDE.some((label) => labelIds.includes(label))) return false
  return folder === ALL_MAIL || labelIds.includes(folder)
}

/** The label that stands for a place to move to. The archive is only the absence of the inbox. */
export function gmailLabelOf(target: 'archive' | 'trash' | 'inbox' | 'junk' | { readonly path: string }): string {
  switch (target) {
    case 'archive':
      return ALL_MAIL
    case 'trash':
      return 'TRASH'
    case 'inbox':
      return 'INBOX'
    case 'junk':
      return 'SPAM'
    default:
      return target.path
  }
}
