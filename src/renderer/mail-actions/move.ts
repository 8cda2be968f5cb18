/*
 * Builds the actions that take mail out of the list, each by spreading the same pair of handlers
 * bound to a target. Archive, trash and spam have a fixed target, while `moveTo` gets its folder
 * path when the user chooses one.
 */
import { Archive, FolderInput, OctagonAlert, Trash2 } from 'lucide-react'
import type { MoveTarget } from '../../bridge/mail.ts'
import { moveManyOutOfList, moveOutOfList } from '../sync/conversation-actions.ts'
import type { BulkAction } from './mail-action.ts'

export const archive: BulkAction = { label: 'Archive', icon: Archive, key: 'e', ...movingTo('archive') }

export const trash: BulkAction = { label: 'Delete', menuLabel: 'Trash', icon: Trash2, key: '#', ...movingTo('trash') }

export const reportSpam: BulkAction = { label: 'Report spam', icon: OctagonAlert, ...movingTo('junk') }

/** Opens a list of folders; what it does is known once one is chosen. */
export const MOVE_TO = { label: 'Move to…', icon: FolderInput } as const

/**
 * Returns a new object at each call, so two actions for the same path are not identical.
 */
export function moveTo(path: string): BulkAction {
  return { ...MOVE_TO, ...movingTo({ path }) }
}

/**
 * `unseen` goes along for a single mail only; the handler for many has no such argument to pass.
 */
function movingTo(target: MoveTarget): Pick<BulkAction, 'onMail' | 'onChecked'> {
  return {
    onMail: (mail, unseen) => moveOutOfList(mail, target, unseen),
    onChecked: (rows) => moveManyOutOfList(rows, target)
  }
}
