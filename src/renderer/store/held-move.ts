import type { MoveTarget } from '../../bridge/mail.ts'
import type { MessageRow } from './message-row.ts'

/**
 * A message that a move has taken away while the server may still hold it where it was. Without this record
 * it would be lost from view if the page ended before the server had moved it: its folder's checkpoint has
 * passed it, so no sync would bring it back.
 */
export interface HeldMove {
  /** The action that took it; two may take the same message one after the other. */
  readonly moveId: string
  readonly id: string
  readonly accountId: string
  readonly row: MessageRow
  readonly target: MoveTarget
}
