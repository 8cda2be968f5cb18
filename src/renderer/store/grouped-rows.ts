import { ByConversation } from './by-conversation.ts'
import type { MessageRow } from './message-row.ts'
import { TextMap } from './text-map.ts'

/** Messages of one conversation, the newest first. */
export type ConversationRows = readonly MessageRow[]

/**
 * Message rows by conversation, which is how lists show them and counts count them: sorted out as they come,
 * not with every look. What was handed out never changes.
 */
export class GroupedRows {
  /** A conversation keeps its place; one that has no rows any more leaves it empty. */
  private readonly conversations: MessageRow[][] = []
  private readonly places = new ByConversation<number>()
  private readonly rows = new TextMap<MessageRow>()
  private changed = new Set<number>()
  private handedOut = false

  get(id: string): MessageRow | undefined {
    return this.rows.get(id)
  }

  set(row: MessageRow): void {
    this.delete(row.id)
    this.rows.set(row.id, row)
    const place = this.places.get(row)
    if (place === undefined) {
      this.places.set(row, this.conversations.length)
      this.put(this.conversations.length, [row])
      return
    }
    const members = this.membersToChange(place)
    const older = members.findIndex(({ date, id }) => date < row.date || (date === row.date && id > row.id))
    members.splice(older === -1 ? members.length : older, 0, row)
  }

  /** Answers whether there was such a row. */
  delete(id: string): boolean {
    const row = this.rows.get(id)
    const place = row && this.places.get(row)
    if (place === undefined) return false
    this.rows.delete(id)
    const members = this.membersToChange(place)
    members.splice(
      members.findIndex((member) => member.id === id),
      1
    )
    return true
  }

  /** All rows of this row's conversation. */
  membersOf(row: MessageRow): ConversationRows {
    return this.conversations[this.places.get(row) ?? -1] ?? []
  }

  /** All conversations, and the places of those that have changed since the last time, if there was one. */
  handOut(): { readonly conversations: readonly ConversationRows[]; readonly changes: readonly number[] } {
    const changes = [...this.changed]
    this.changed = new Set()
    this.handedOut = true
    return { conversations: this.conversations.slice(), changes }
  }

  private membersToChange(place: number): MessageRow[] {
    const members = this.conversations[place] ?? []
    // Until someone has seen them, the members of a long conversation need no new list for each that comes.
    return this.put(place, this.handedOut ? members.slice() : members)
  }

  private put(place: number, members: MessageRow[]): MessageRow[] {
    this.conversations[place] = members
    if (this.handedOut) this.changed.add(place)
    return members
  }
}
