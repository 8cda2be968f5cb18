import type { MailAccount } from '../../shared/mail-account.ts'
import type { SpecialUse } from '../../shared/mail-message.ts'
import { isVisibleAttachment } from '../kit/visible-attachments.ts'
import { accountToAnswerFrom } from '../state/app.ts'
import type { ConversationRows } from '../store/grouped-rows.ts'
import { listOrder } from '../store/list-order.ts'
import { INBOX, messageIdentity } from '../store/mail-identity.ts'
import type { MessageRow } from '../store/message-row.ts'

/** A row of the mail list: one message, or the newest of a conversation that speaks for the others. */
export interface ListRow extends MessageRow {
  /** Absent where only one message of the conversation is listed. */
  readonly conversation?: {
    /** Newest first. */
    readonly ids: readonly string[]
    readonly attachments: boolean
  }
}

/** The special use of an account's folder, if it is known. */
export type RoleLookup = (accountId: string, folder: string) => SpecialUse | undefined

/** An entry of an open conversation. */
export type ConversationItem =
  | { readonly kind: 'message'; readonly message: MessageRow; readonly expanded: boolean }
  | { readonly kind: 'folded'; readonly ids: readonly string[] }

/** A conversation shows these only when it was opened among them. */
const SET_APART: readonly (SpecialUse | undefined)[] = ['trash', 'junk', 'drafts']
/** How many messages before an open one stay in sight. */
const KEEP_BEFORE_OPEN = 2

export function hasFiles({ attachments }: Pick<MessageRow, 'attachments'>): boolean {
  return attachments.some(isVisibleAttachment)
}

export function rowHasFiles(row: ListRow): boolean {
  return row.conversation?.attachments ?? hasFiles(row)
}

/** Whether a view lists a message. */
export type RowTest = (row: MessageRow) => boolean

/** One row for each conversation that has messages which the view lists. */
export function groupConversations(conversations: readonly ConversationRows[], lists: RowTest): readonly ListRow[] {
  const rows: ListRow[] = []
  // The store read the newest last, and what is nearly sorted is sorted quickly.
  for (let place = conversations.length - 1; place >= 0; place--) {
    const row = listedRow(conversations[place] ?? [], lists)
    if (row) rows.push(row)
  }
  return rows.sort(listOrder)
}

/** What stands in the list for a conversation, if anything does. */
export function listedRow(conversation: ConversationRows, lists: RowTest): ListRow | undefined {
  const [newest] = conversation
  if (conversation.length < 2) return newest && lists(newest) ? newest : undefined
  // The same list of messages has the same row, which then isn't drawn again.
  return listRowOf(conversation.every(lists) ? conversation : conversation.filter(lists))
}

const foldedRows = new WeakMap<ConversationRows, ListRow>()

function listRowOf(members: ConversationRows): ListRow | undefined {
  if (members.length < 2) return members[0]
  const known = foldedRows.get(members)
  if (known) return known
  const row = conversationRow(members)
  foldedRows.set(members, row)
  return row
}

function conversationRow(members: ConversationRows): ListRow {
  const [newest] = members as readonly [MessageRow, ...ConversationRows]
  const row = {
    ...newest,
    flags: {
      seen: members.every(({ flags }) => flags.seen),
      flagged: members.some(({ flags }) => flags.flagged),
      answered: newest.flags.answered
    },
    conversation: { ids: members.map(({ id }) => id), attachments: members.some(hasFiles) }
  }
  const pinnedAt = Math.max(...members.map(({ pinnedAt = 0 }) => pinnedAt))
  return pinnedAt > 0 ? { ...row, pinnedAt } : row
}

/** Gmail's own labels tell more than the folder in which a copy happens to be cached. */
export function messageRole(
  { accountId, folder, gmailLabelIds = [] }: Pick<MessageRow, 'accountId' | 'folder' | 'gmailLabelIds'>,
  roleOf: RoleLookup
): SpecialUse | undefined {
  if (gmailLabelIds.includes('TRASH')) return 'trash'
  if (gmailLabelIds.includes('SPAM')) return 'junk'
  return gmailLabelIds.includes('DRAFT') ? 'drafts' : roleOf(accountId, folder)
}

/**
 * The messages of an open conversation from all its folders, oldest first, each once. What lies in Trash, Spam
 * or Drafts shows only when the conversation was opened there, and then alone. The user's letters from another of
 * their mailboxes belong to it, too: forwarded mail is answered from there.
 */
export function conversationMessages(
  anchor: MessageRow,
  rows: readonly MessageRow[],
  roleOf: RoleLookup
): MessageRow[] {
  const confined = SET_APART.includes(messageRole(anchor, roleOf))
  const belongs = (row: MessageRow): boolean => {
    if (row.threadId !== anchor.threadId) return false
    const role = messageRole(row, roleOf)
    if (row.accountId !== anchor.accountId) return role === 'sent' && !confined
    return confined ? row.folder === anchor.folder : !SET_APART.includes(role)
  }
  const distance = ({ id, accountId, folder }: MessageRow): number => {
    if (id === anchor.id) return 0
    if (accountId !== anchor.accountId) return 4
    if (folder === anchor.folder) return 1
    return folder === INBOX ? 2 : 3
  }

  const members = [anchor, ...rows.filter((row) => row.id !== anchor.id && belongs(row))]
  return Array.from(Map.groupBy(members, messageIdentity).values())
    .flatMap(tellForgeriesApart)
    .map((copies) => copies.reduce((nearest, row) => (distance(row) < distance(nearest) ? row : nearest)))
    .sort((a, b) => a.date - b.date || (a.id < b.id ? -1 : Number(a.id > b.id)))
}

/**
 * Those that one answers from where one reads the anchor. What another mailbox has sent shows, too, but is that one's to
 * follow up, unless the answer would leave from there.
 */
export function answerableMessages(
  anchor: MessageRow,
  messages: readonly MessageRow[],
  accounts: readonly MailAccount[]
): readonly MessageRow[] {
  const sender = accountToAnswerFrom(anchor, accounts)
  return messages.filter(({ accountId }) => accountId === anchor.accountId || accountId === sender?.id)
}

/** A crook can forge all that names a message. Where one folder has two that begin differently, they are no copies. */
function tellForgeriesApart(copies: readonly MessageRow[]): readonly (readonly MessageRow[])[] {
  const folders = new Set(copies.map(({ folder }) => folder))
  const beginnings = new Set(copies.map(({ folder, snippet }) => `${folder}\0${snippet}`))
  if (beginnings.size === folders.size) return [copies]
  return Array.from(Map.groupBy(copies, ({ snippet }) => snippet).values())
}

/** What is open when a conversation is: all that is unread, the newest, and the one the user chose. */
export function initiallyExpanded(messages: readonly MessageRow[], anchorId: string): ReadonlySet<string> {
  const unread = messages.filter(({ flags }) => !flags.seen).map(({ id }) => id)
  return new Set([...unread, ...messages.slice(-1).map(({ id }) => id), anchorId])
}

/** Leaves out the middle of a long conversation, unless the user wants to see all of it. */
export function conversationItems(
  messages: readonly MessageRow[],
  expanded: ReadonlySet<string>,
  unfolded: boolean
): ConversationItem[] {
  const isShown = (index: number): boolean =>
    unfolded || index === 0 || messages.slice(index, index + 1 + KEEP_BEFORE_OPEN).some(({ id }) => expanded.has(id))

  const items: ConversationItem[] = []
  let hidden: MessageRow[] = []
  const fold = () => {
    const [first, ...others] = hidden
    // A single message takes no more room than the mark that would stand for it.
    if (first && others.length === 0) items.push({ kind: 'message', message: first, expanded: false })
    else if (first) items.push({ kind: 'folded', ids: hidden.map(({ id }) => id) })
    hidden = []
  }
  for (const [index, message] of messages.entries()) {
    if (isShown(index)) {
      fold()
      items.push({ kind: 'message', message, expanded: expanded.has(message.id) })
    } else {
      hidden.push(message)
    }
  }
  fold()
  return items
}
