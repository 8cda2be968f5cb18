import { shortenText, squashWhitespace } from '../../shared/text.ts'
import type { AssistantChat, AttachedChatMail, ChatMail, ChatTurn, MailRef } from '../store/assistant-chat.ts'
import { plainWords } from './rich-text-blocks.ts'

const NEW_CHAT_TITLE = 'New chat'
const MAX_TITLE_CHARS = 80
const MAX_PREVIEW_CHARS = 90

export type TurnOf<Role extends ChatTurn['role']> = Extract<ChatTurn, { readonly role: Role }>

export function emptyChat(id: string, now: number): AssistantChat {
  return { id, title: NEW_CHAT_TITLE, createdAt: now, updatedAt: now, turns: [], mails: {} }
}

export function addTurn(chat: AssistantChat, turn: ChatTurn): AssistantChat {
  return { ...chat, turns: [...chat.turns, turn], updatedAt: turn.at }
}

/** Adds a question with the mails that go with it. The first one names the chat. */
export function addUserTurn(
  chat: AssistantChat,
  turn: Pick<TurnOf<'user'>, 'id' | 'at' | 'text'>,
  pending: readonly ChatMail[]
): AssistantChat {
  const { chat: knowing, refs } = withRefs(chat, pending)
  const attachments = pending.map((mail, index) => ({ ...mail, ref: refs[index] ?? '' }))
  const title = chat.turns.length === 0 ? chatTitle(turn.text, pending) : chat.title
  return addTurn({ ...knowing, title }, { ...turn, role: 'user', attachments })
}

/** The reference of each mail: the one it has in the chat, or the next that is free. */
export function withRefs(
  chat: AssistantChat,
  mails: readonly MailRef[]
): { readonly chat: AssistantChat; readonly refs: readonly string[] } {
  const entries = Object.entries(chat.mails)
  const known = entries.length
  const refs = mails.map(({ mailId, subject, from, date }) => {
    const given = entries.find(([, mail]) => mail.mailId === mailId)?.[0]
    if (given !== undefined) return given
    const ref = `m${entries.length + 1}`
    entries.push([ref, { mailId, subject, from, date }])
    return ref
  })
  return { chat: entries.length === known ? chat : { ...chat, mails: Object.fromEntries(entries) }, refs }
}

export function attachmentsOf({ turns }: Pick<AssistantChat, 'turns'>): readonly AttachedChatMail[] {
  return turns.flatMap((turn) => (turn.role === 'user' ? turn.attachments : []))
}

/** The lookups that the last question has led to. */
export function lookupsSinceUser({ turns }: Pick<AssistantChat, 'turns'>): readonly TurnOf<'tool'>[] {
  return turns.slice(turns.findLastIndex(({ role }) => role === 'user') + 1).filter((turn) => turn.role === 'tool')
}

/** A call without its result would leave the model waiting for it in every later request. */
export function withoutUnansweredCall(chat: AssistantChat): AssistantChat {
  const last = chat.turns.at(-1)
  if (last?.role !== 'assistant' || !last.toolCall) return chat
  const turns = chat.turns.slice(0, -1)
  return { ...chat, turns, updatedAt: turns.at(-1)?.at ?? chat.createdAt }
}

/** Without an answer at its end that was stopped or broke off, so that the question can be asked again. */
export function withoutBrokenAnswer(chat: AssistantChat): AssistantChat {
  const last = chat.turns.at(-1)
  return last?.role === 'assistant' && last.stopped ? { ...chat, turns: chat.turns.slice(0, -1) } : chat
}

/** The last thing said, in one line. */
export function chatPreview({ turns }: AssistantChat): string {
  const said = turns.flatMap((turn) => (turn.role === 'tool' ? [] : turn.text)).findLast((text) => text.trim() !== '')
  return cap(plainWords((said ?? '').replace(/<\/?draft\s*>/gi, ' ')), MAX_PREVIEW_CHARS)
}

export function cap(text: string, max: number): string {
  return shortenText(squashWhitespace(text), max)
}

function chatTitle(text: string, [first]: readonly ChatMail[]): string {
  return cap(first?.subject.trim() || text || NEW_CHAT_TITLE, MAX_TITLE_CHARS)
}
