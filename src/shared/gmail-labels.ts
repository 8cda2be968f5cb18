/** Gmail has labels where others have folders; this folder of ours holds all that isn't thrown away. */
export const ALL_MAIL = 'ALL_MAIL'

/** What lies in Trash or Spam keeps its labels, but lies nowhere else. */
export const SET_ASIDE: readonly string[] = ['TRASH', 'SPAM']

/** Folders that aren't labels of the user's own. */
const SYSTEM_FOLDERS = ['INBOX', 'SENT', 'DRAFT', 'STARRED', ALL_MAIL, ...SET_ASIDE]

/** What lies in All Mail with one of these has not been put away by anyone. */
const NOT_ARCHIVED = ['INBOX', 'SENT', 'DRAFT', 'CHAT']

/** How many messages Gmail changes in one request. */
export const MAX_GMAIL_BATCH = 1000

export const DRAFTS_STAY_MESSAGE = 'Gmail drafts cannot be moved to another folder.'

export interface LabelChange {
  readonly addLabelIds?: readonly string[]
  readonly removeLabelIds?: readonly string[]
}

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

/** What a move from the folder `source` to the label `target` does to a message, whatever labels it has. */
export function labelChangeOfMove(source: string, target: string): Required<LabelChange> {
  // Mail keeps the user's labels in the archive and in the trash, and a star takes nothing out of the inbox.
  const leavesLabel = !SYSTEM_FOLDERS.includes(source) && target !== ALL_MAIL && target !== 'TRASH'
  const left = [...SET_ASIDE, ...(target === 'STARRED' ? [] : ['INBOX']), ...(leavesLabel ? [source] : [])]
  return {
    addLabelIds: target === ALL_MAIL ? [] : [target],
    removeLabelIds: left.filter((label) => label !== target)
  }
}

export function changedLabels(
  labelIds: readonly string[],
  { addLabelIds = [], removeLabelIds = [] }: LabelChange
): string[] {
  return [...new Set([...labelIds, ...addLabelIds])].filter((label) => !removeLabelIds.includes(label))
}

/** Whether a message in All Mail belongs to the archive. */
export function isArchivedInGmail(labelIds: readonly string[]): boolean {
  return !NOT_ARCHIVED.some((label) => labelIds.includes(label))
}
