import { Dexie } from 'dexie'
import type { MessageReference } from '../../bridge/mail.ts'
import type { AssistantChat, ChatMail, ChatTurn } from './assistant-chat.ts'
import type { PelliwickDB } from './database.ts'
import type { MessageRow } from './message-row.ts'
import type { SavedDraft } from './saved-draft.ts'
import type { Todo } from './todo.ts'

/** A row that left the cache, and the copy of its message that takes its place. */
export interface ReplacedRow {
  readonly source: MessageRow
  readonly target: MessageRow
}

export type ReplacedListener = (replaced: readonly ReplacedRow[]) => void

const listeners = new Set<ReplacedListener>()

/** Tells of replaced rows, once they are committed, whoever keeps references to mail outside the database. */
export function onRowsReplaced(listener: ReplacedListener): () => void {
  listeners.add(listener)
  return () => {
    listeners.delete(listener)
  }
}

/** Points to-dos, chats and drafts of a row that has left to another copy of the same Gmail message. */
export async function remapGmailReferences(database: PelliwickDB, replaced: readonly ReplacedRow[]): Promise<void> {
  const candidates = new Map<string, ReplacedRow>()
  for (const each of replaced) {
    const { source, target } = each
    const another = target.gmailMessageId !== undefined && source.accountId === target.accountId
    if (another && source.id !== target.id && !candidates.has(source.id)) candidates.set(source.id, each)
  }
  if (candidates.size === 0) return

  const { messages, todos, assistantChats, drafts } = database
  await database.transaction('rw', messages, todos, assistantChats, drafts, async () => {
    // References to a row that is still there point at a live one.
    for (const id of await messages
      .where('id')
      .anyOf([...candidates.keys()])
      .primaryKeys())
      candidates.delete(id)
    const targetOf = (mailId: string | undefined) => (mailId === undefined ? undefined : candidates.get(mailId)?.target)

    const linked = await todos
      .where('mailId')
      .anyOf([...candidates.keys()])
      .toArray()
    await todos.bulkPut(linked.map((todo) => remapTodo(todo, targetOf(todo.mailId))))

    const chats = await assistantChats.filter((chat) => mailIdsOf(chat).some((id) => candidates.has(id))).toArray()
    await assistantChats.bulkPut(chats.map((chat) => remapChat(chat, targetOf)))

    const moved = [...candidates.values()]
    const all = await drafts.toArray()
    const remapped = all.map((draft) => remapDraft(draft, moved))
    await drafts.bulkPut(remapped.filter((draft, index) => draft !== all[index]))

    Dexie.currentTransaction.idbtrans.addEventListener('complete', () => {
      for (const listener of [...listeners]) listener(moved)
    })
  })
}

function remapTodo(todo: Todo, target: MessageRow | undefined): Todo {
  return target ? { ...todo, mailId: target.id, accountId: todo.accountId ?? target.accountId } : todo
}

function mailIdsOf({ mails, turns }: AssistantChat): string[] {
  const attached = turns.flatMap((turn) => (turn.role === 'user' ? turn.attachments : []))
  return [...Object.values(mails), ...attached].map(({ mailId }) => mailId)
}

type TargetOf = (mailId: string) => MessageRow | undefined

export function remapChat(chat: AssistantChat, targetOf: TargetOf): AssistantChat {
  const mails = Object.entries(chat.mails).map(([ref, mail]) => {
    return [ref, { ...mail, mailId: targetOf(mail.mailId)?.id ?? mail.mailId }] as const
  })
  const turns = chat.turns.map((turn): ChatTurn => {
    if (turn.role !== 'user') return turn
    return { ...turn, attachments: turn.attachments.map((mail) => remapChatMail(mail, targetOf)) }
  })
  return { ...chat, mails: Object.fromEntries(mails), turns }
}

export function remapChatMail<Mail extends ChatMail>(mail: Mail, targetOf: TargetOf): Mail {
  const target = targetOf(mail.mailId)
  return target ? { ...mail, mailId: target.id, accountId: mail.accountId ?? target.accountId } : mail
}

type DraftReferences = Pick<SavedDraft, 'accountId' | 'mode' | 'sourceMailId' | 'forwardOf' | 'gmailThreadId'>

/** The draft itself when nothing in it points at a row that has left. */
export function remapDraft<Draft extends DraftReferences>(
  draft: Draft,
  replaced: readonly ReplacedRow[]
): Omit<Draft, 'gmailThreadId'> & DraftReferences {
  const answered = replaced.find(({ source }) => source.id === draft.sourceMailId)?.target
  const forwarded = replaced.find(({ source }) => forwardsSource(draft.forwardOf, source))?.target
  if (!answered && !forwarded) return draft
  const { gmailThreadId, ...rest } = draft
  const refiled = draft.mode === 'reply' && answered?.accountId === draft.accountId
  const thread = refiled ? answered.gmailThreadId : gmailThreadId
  return {
    ...rest,
    ...(thread !== undefined && { gmailThreadId: thread }),
    ...(answered && { sourceMailId: answered.id }),
    ...(forwarded && { forwardOf: locatorOf(forwarded) })
  }
}

function locatorOf({ accountId, folder, gmailMessageId }: MessageRow): MessageReference {
  return { accountId, folder, uid: 0, uidValidity: 0, ...(gmailMessageId !== undefined && { gmailMessageId }) }
}

function forwardsSource(locator: MessageReference | undefined, row: MessageRow): boolean {
  if (locator?.accountId !== row.accountId || locator.folder !== row.folder) return false
  if (row.gmailMessageId !== undefined) return locator.gmailMessageId === row.gmailMessageId
  return locator.gmailMessageId === undefined && locator.uid === row.uid && locator.uidValidity === row.uidValidity
}
