/*
 * Words the notices about moved mail. The four targets that are plain strings have fixed entries
 * in a table; for a folder given by its path, the same kind of entry is made on demand from the
 * folder's name. Both exported functions pick their wording from such an entry.
 */
import type { MoveTarget } from '../../bridge/mail.ts'
import { folderDisplayName, folderLeafName } from '../mailbox/folder-names.ts'
import { findFolder } from '../mailbox/folders.ts'
import type { MessageRow } from '../store/message-row.ts'

type Noun = 'messages' | 'conversations'

interface MoveTexts {
  readonly one: string
  readonly many: (what: string) => string
  readonly none: string
}

const MOVE_TEXTS: Readonly<Record<Extract<MoveTarget, string>, MoveTexts>> = {
  archive: { one: 'Archived', many: (what) => `Archived ${what}`, none: 'Already archived' },
  junk: { one: 'Marked as spam', many: (what) => `Marked ${what} as spam`, none: 'Already in Spam' },
  trash: movedTo('Trash'),
  inbox: movedTo('Inbox')
}

function movedTo(folder: string): MoveTexts {
  return { one: `Moved to ${folder}`, many: (what) => `Moved ${what} to ${folder}`, none: `Already in ${folder}` }
}

/** What to tell once so many have been moved. */
export function movedText(row: MessageRow, target: MoveTarget, count: number, noun: Noun): string {
  const { one, many } = textsOf(row, target)
  // Three conversations archived give "Archived 3 conversations"; a single one gives "Archived",
  // without number or noun.
  return count === 1 ? one : many(`${count} ${noun}`)
}

export function alreadyThereText(row: MessageRow, target: MoveTarget): string {
  return textsOf(row, target).none
}

function textsOf({ accountId }: MessageRow, target: MoveTarget): MoveTexts {
  if (typeof target === 'string') return MOVE_TEXTS[target]
  const folder = findFolder(accountId, target.path)
  // A folder that is not found still gets a name, taken from its path.
  return movedTo(folder ? folderDisplayName(folder) : folderLeafName(target.path))
}
