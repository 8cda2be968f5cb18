import { ALL_MAIL } from '../../../shared/gmail-labels.ts'
import type { HistoryRecord } from './api-schemas.ts'

/**
 * The messages that were already where they are: a star or a read mark changed, so that their labels are enough
 * and their source isn't downloaded again.
 */
export function labelOnlyChanges(history: readonly HistoryRecord[], folder: string): ReadonlySet<string> {
  const entering = new Set<string>()
  const candidates = new Set<string>()
  for (const { messagesAdded, labelsAdded, labelsRemoved } of history) {
    for (const { message } of messagesAdded) entering.add(message.id)
    for (const { message, labelIds } of labelsAdded) {
      const enters = !labelIds || (folder !== ALL_MAIL && labelIds.includes(folder))
      const target = enters ? entering : candidates
      target.add(message.id)
    }
    for (const { message, labelIds } of labelsRemoved) {
      // What leaves Trash or Spam comes back to all its other folders.
      const enters = !labelIds || labelIds.includes('TRASH') || labelIds.includes('SPAM')
      const target = enters ? entering : candidates
      target.add(message.id)
    }
  }
  return candidates.difference(entering)
}
