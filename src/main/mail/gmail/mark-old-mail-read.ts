import { changeLabels } from './change-labels.ts'
import type { GmailSession } from './gmail-session.ts'
import { receiptTime } from './label-updates.ts'
import { listAllIds } from './list-messages.ts'
import { parallelMap } from './parallel-map.ts'
import { readMetadata, unlessGone } from './read-message.ts'

/** So that a mailbox that is new here begins without a backlog: inbox mail from before the time counts as read. */
export async function markOldMailRead(session: GmailSession, before: number): Promise<void> {
  const second = Math.floor(before / 1000)
  const ids = new Set(await unreadInboxMail(session, `before:${second}`))
  if (before % 1000 !== 0) {
    // Gmail searches by whole seconds; what came within the last one is looked at message by message.
    const lastSecond = await unreadInboxMail(session, `after:${second - 1} before:${second + 1}`)
    const found = await parallelMap(lastSecond, (id) => unlessGone(readMetadata(session, id)))
    for (const message of found) {
      const old = message !== null && (receiptTime(message) ?? before) < before
      if (old && ['INBOX', 'UNREAD'].every((label) => message.labelIds.includes(label))) ids.add(message.id)
    }
  }
  await changeLabels(session, [...ids], { removeLabelIds: ['UNREAD'] })
}

function unreadInboxMail(session: GmailSession, dates: string): Promise<string[]> {
  return listAllIds(session, 'INBOX', { search: `is:unread ${dates}` })
}
