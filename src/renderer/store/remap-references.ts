/*
 * Finds every mail id that stored to-dos, drafts and chats or registered open holders refer to,
 * and moves those references when a cached row gives way to another copy. The stored records are
 * rewritten inside the caller's transaction by pure functions that return new objects. Open
 * holders share one module-wide set: they are asked for their ids while collecting, and told of
 * the moves only after the commit.
 */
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

/** Who points at mail from outside the database: what is open and not stored yet. */
export interface OpenReferences {
  readonly mailIds: () => readonly string[]
  /** Hears of replaced rows once they are committed. */
  readonly follow: (replaced: readonly ReplacedRow[]) => void
}

const openReferences = new Set<OpenReferences>()

/** Returns how to stop. */
export function keepReferences(references: OpenReferences): () => void {
  openReferences.add(references)
  return () => {
    openReferences.delete(references)
  }
}

/** The mails that a to-do, a chat or a draft points at. */
export async function referencedMailIds({ todos, assistantChats, drafts }: PelliwickDB): Promise<ReadonlySet<string>> {
  // Mail referred to only by something open has no record in the tables read below, so its holders
  // are asked directly.
  const ids = new Set([...openReferences].flatMap(({ mailIds }) => mailIds()))
  for (const { mailId } of await todos.toArray()) if (mailId !== undefined) ids.add(mailId)
  for (const { sourceMailId } of await drafts.toArray()) if (sourceMailId !== undefined) ids.add(sourceMailId)
  await assistantChats.each((chat) => {
    for (const id of mailIdsOf(chat)) ids.add(id)
  })
  return ids
}

/** Points to-dos, chats and drafts of rows that have left for good to other copies. Runs in the caller's transaction. */
export async function remapReferences(
  { todos, assistantChats, drafts }: PelliwickDB,
  replaced: readonly ReplacedRow[]
): Promise<void> {
  // A row replaced under its own id needs no remapping. If only such rows came, nothing is written
  // and no `follow` is called.
  const moved = replaced.filter(({ source, target }) => source.id !== target.id)
  if (moved.length === 0) return
  const targets = new Map(moved.map(({ source, target }) => [source.id, target]))
  const targetOf = (mailId: string | undefined) => (mailId === undefined ? undefined : targets.get(mailId))

  const linked = await todos
    .where('mailId')
    .anyOf([...targets.keys()])
    .toArray()
  await todos.bulkPut(linked.map((todo) => remapTodo(todo, targetOf(todo.mailId))))

  // Mail ids sit nested inside a chat, so each chat is examined, whereas to-dos are found through
  // their `mailId` index.
  const chats = await assistantChats.filter((chat) => mailIdsOf(chat).some((id) => targets.has(id))).toArray()
  await assistantChats.bulkPut(chats.map((chat) => remapChat(chat, targetOf)))

  const all = await drafts.toArray()
  const remapped = all.map((draft) => remapDraft(draft, moved))
  // `remapDraft` returns the same object when nothing changed, so comparing by identity writes
  // back only the drafts that did.
  await drafts.bulkPut(remapped.filter((draft, index) => draft !== all[index]))

  // An aborted transaction never fires `complete`, so open holders can't move to rows that were
  // rolled back. This needs a running transaction, since the listener hangs on it.
  Dexie.currentTransaction.idbtrans.addEventListener('complete', () => {
    // Iterates over a copy, so a `follow` may register or stop holders meanwhile.
    for (const { follow } of [...openReferences]) follow(moved)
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

/**
 * The keys of `mails` stay as they are and only the ids behind them change. Turns of other roles
 * than the user's pass through untouched.
 */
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
  // The answered mail is matched by row id, the forwarded one by its place on the server, so
  // either can move without the other.
  const answered = replaced.find(({ source }) => source.id === draft.sourceMailId)?.target
  const forwarded = replaced.find(({ source }) => forwardsSource(draft.forwardOf, source))?.target
  if (!answered && !forwarded) return draft
  const { gmailThreadId, ...rest } = draft
  // A thread id is taken from the new copy only for a reply sent from that copy's account. If a
  // reply from account `a` now points at a copy in `b`, it keeps the thread id it had; if the copy
  // is in `a` but has none, the field is dropped.
  const refiled = draft.mode === 'reply' && answered?.accountId === draft.accountId
  const thread = refiled ? answered.gmailThreadId : gmailThreadId
  return {
    ...rest,
    ...(thread !== undefined && { gmailThreadId: thread }),
    ...(answered && { sourceMailId: answered.id }),
    ...(forwarded && { forwardOf: locatorOf(forwarded) })
  }
}

function locatorOf(row: MessageRow): NonNullable<SavedDraft['forwardOf']> {
  const { accountId, folder, uid, uidValidity, messageId, gmailMessageId } = row
  return { accountId, folder, uid, uidValidity, messageId, ...(gmailMessageId !== undefined && { gmailMessageId }) }
}

function forwardsSource(locator: MessageReference | undefined, row: MessageRow): boolean {
  // A missing locator also ends here, because `undefined` differs from any account id.
  if (locator?.accountId !== row.accountId || locator.folder !== row.folder) return false
  if (row.gmailMessageId !== undefined) return locator.gmailMessageId === row.gmailMessageId
  // A uid counts only together with its `uidValidity`: uid 7 under validity 1 is another mail than
  // uid 7 under validity 2.
  return locator.gmailMessageId === undefined && locator.uid === row.uid && locator.uidValidity === row.uidValidity
}
