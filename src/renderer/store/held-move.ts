import type { MoveTarget } from '../../bridge/mail.ts'
import type { MessageRow } from './message-row.ts'

/**
 * A message that a move has taken away while the server may still hold it where it was. Without this record
 * it would be lost from view if the page ended before the server had moved it: its folder's checkpoint has
 * passed it, so no sync would bring it back. The next start finishes the move from it.
 */
export interface HeldMove {
  /** The action that took it; two may take the same message one after the other. */
  readonly moveId: string
  readonly id: string
  readonly accountId: string
  readonly row: MessageRow
  readonly target: MoveTarget
  /**
   * Only on Gmail, where a message has a row for each label. A row that "follows" is not the one that was moved,
   * but leaves with it. One that "stays" was moved and is still in its folder, as when All Mail's is archived.
   */
  readonly role?: 'follows' | 'stays'
}
