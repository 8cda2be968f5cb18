/*
 * Works out from the stored rows what the list should show, and polls the window until the two
 * agree. If they don't in time, the first row that differs is reported.
 */
import { groupConversations } from '../../src/renderer/mailbox/conversations.ts'
import { INBOX } from '../../src/renderer/store/mail-identity.ts'
import type { MessageRow } from '../../src/renderer/store/message-row.ts'
import { groupRows } from '../../src/renderer/testing/group-rows.ts'
import { waitFor } from '../desktop.ts'
import type { ShownRow, WindowUser } from './window-user.ts'

/** How the list on the screen differs from what the page has stored: it should follow at once. */
export async function compareList(user: WindowUser, rows: readonly MessageRow[]): Promise<string[]> {
  const stored = listOf(rows, user.shown)
  let shown: readonly ShownRow[] = []
  const agrees = async () => {
    shown = await user.readList()
    // The window may show just the beginning of a long list. An empty one would match any
    // beginning, so it passes only if nothing is stored either.
    return (
      JSON.stringify(shown) === JSON.stringify(stored.slice(0, shown.length)) && shown.length > 0 === stored.length > 0
    )
  }
  try {
    await waitFor('the list', agrees)
    return []
  } catch {
    // With A, C shown and A, B, C stored, this finds C in place of B.
    const [row, place] = [shown, stored].map((list) => list.find((_, index) => !same(shown[index], stored[index])))
    return [`The list of ${user.shown} shows ${JSON.stringify(row)} in place of ${JSON.stringify(place)}`]
  }
}

function same(one: ShownRow | undefined, other: ShownRow | undefined): boolean {
  return JSON.stringify(one) === JSON.stringify(other)
}

function listOf(rows: readonly MessageRow[], shown: string): readonly ShownRow[] {
  const now = Date.now()
  // Snoozing hides mail in the inbox only, and until its time has come; without a time it counts
  // as 0, long past.
  const isListed = ({ folder, snoozeUntil = 0 }: MessageRow) =>
    folder === shown && (folder !== INBOX || snoozeUntil <= now)
  return groupConversations(groupRows(rows), isListed).map(({ id, flags, pinnedAt }) => ({
    id,
    unread: !flags.seen,
    starred: flags.flagged,
    pinned: pinnedAt !== undefined
  }))
}
