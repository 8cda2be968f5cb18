import type { MailFlags } from '../../shared/mail-message.ts'
import type { MessageRow } from './message-row.ts'
import { sameFlags } from './patch-messages.ts'

/** Changes of flags that the user has made and the database has yet to store. */
export class FlagsAhead {
  /** In the order in which they will be stored. */
  private readonly waiting = new Set<{ readonly ids: ReadonlySet<string>; readonly flags: Partial<MailFlags> }>()
  /** For each row that was made here, the one that is stored. */
  private readonly originals = new WeakMap<MessageRow, MessageRow>()

  /** Answers what ends it. */
  begin(ids: readonly string[], flags: Partial<MailFlags>): () => void {
    const change = { ids: new Set(ids), flags }
    this.waiting.add(change)
    return () => this.waiting.delete(change)
  }

  /** A stored row, or one that was made here before, as it is to show now. */
  shown(row: MessageRow): MessageRow {
    const stored = this.originals.get(row) ?? row
    let { flags } = stored
    for (const change of this.waiting) if (change.ids.has(row.id)) flags = { ...flags, ...change.flags }
    if (sameFlags(flags, stored.flags)) return stored
    const ahead = { ...stored, flags }
    this.originals.set(ahead, stored)
    return ahead
  }
}
