import { forward, reply, replyAll } from './answer.ts'
import type { MailAction } from './mail-action.ts'
import { archive, trash } from './move.ts'
import { markUnread } from './read-mark.ts'
import { star } from './star.ts'

/** The actions that have a key, in the order in which the Shortcuts page lists them. */
export const KEYED_ACTIONS: readonly MailAction[] = [
  reply,
  replyAll,
  forward,
  archive,
  trash,
  { ...star, label: 'Star or unstar' },
  markUnread
]

export function actionOfKey(key: string): MailAction | undefined {
  return KEYED_ACTIONS.find((action) => action.key === key)
}
