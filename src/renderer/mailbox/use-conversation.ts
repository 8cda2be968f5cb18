import { useMemo } from 'react'
import type { MailAddress } from '../../shared/email-address.ts'
import type { SpecialUse } from '../../shared/mail-message.ts'
import { db } from '../store/database.ts'
import { conversationKey, messageIdentity, scopeOf } from '../store/mail-identity.ts'
import type { MessageRow, StoredMessage } from '../store/message-row.ts'
import { getFullMessage } from '../store/messages.ts'
import { useLiveQuery } from '../store/use-live-query.ts'
import { conversationMessages } from './conversations.ts'
import { type FolderLists, readyFolders, useFolders } from './folders.ts'
import { useThreadRows } from './thread-rows.ts'

export interface Conversation {
  readonly key: string
  /** The message that was chosen. */
  readonly anchor: MessageRow
  /** The oldest first. */
  readonly messages: readonly MessageRow[]
  /** What came into the same folder a second time, as through two mailing lists. It isn't shown. */
  readonly repeats: readonly MessageRow[]
}

export interface ThreadSummary {
  readonly count: number
  readonly senders: readonly MailAddress[]
  readonly subject: string
}

/** A message with its body. */
export function useMessage(id: string | null): StoredMessage | undefined {
  return useLiveQuery(`message ${id}`, async () => (id === null ? undefined : getFullMessage(db, id)))
}

/** The conversation around a message: null when there is none, nothing while it is read. */
export function useConversation(id: string | null): Conversation | null | undefined {
  const found = useLiveQuery(`conversation ${id}`, async () => {
    const anchor = id === null ? undefined : await db.messages.get(id)
    if (!anchor) return null
    return { anchor, rows: await db.messages.where('threadId').equals(anchor.threadId).toArray() }
  })
  const lists = useFolders(({ lists }) => lists)
  return useMemo(() => {
    if (!found) return found
    const { anchor, rows } = found
    const messages = conversationMessages(anchor, rows, rolesFrom(lists))
    return { key: conversationKey(anchor), anchor, messages, repeats: repeatsOf(messages, rows) }
  }, [found, lists])
}

function repeatsOf(messages: readonly MessageRow[], rows: readonly MessageRow[]): readonly MessageRow[] {
  const nameOf = (row: MessageRow) => `${scopeOf(row)}\0${messageIdentity(row)}`
  const shown = new Set(messages.map(({ id }) => id))
  const names = new Set(messages.map(nameOf))
  return rows.filter((row) => !shown.has(row.id) && names.has(nameOf(row)))
}

/** What a row of the list tells of its whole conversation. */
export function useThreadSummary(row: MessageRow): ThreadSummary | undefined {
  const rows = useThreadRows(row.threadId)
  const lists = useFolders(({ lists }) => lists)
  return useMemo(() => {
    if (!rows) return undefined
    const messages = conversationMessages(row, rows, rolesFrom(lists))
    return {
      count: messages.length,
      senders: messages.map(({ from }) => from),
      subject: messages[0]?.subject ?? row.subject
    }
  }, [row, rows, lists])
}

/** What a folder is for, as far as the account's folders are known. */
export function rolesFrom(lists: FolderLists): (accountId: string, path: string) => SpecialUse | undefined {
  return (accountId, path) => readyFolders(lists, accountId).find((folder) => folder.path === path)?.specialUse
}
