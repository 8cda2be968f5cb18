import { MAX_ASSISTANT_MAILS } from '../../shared/ai-limits.ts'
import { getBridge } from '../state/bridge.ts'
import { useUi } from '../state/ui.ts'
import { type AssistantChat, type ChatMail, mentionsAccount } from '../store/assistant-chat.ts'
import { db } from '../store/database.ts'
import { keepReferences, type ReplacedRow, remapChat, remapChatMail } from '../store/remap-references.ts'
import { findMessage } from '../sync/mail-underway.ts'
import { askQuestion, handleAssistantEvent, stopAssistant } from './ask.ts'
import { newChat, useAssistant } from './assistant-store.ts'
import { attachmentsOf } from './chat.ts'
import { attachmentOf } from './chat-mail.ts'

export const GONE_MESSAGE = 'This email is no longer in your mailbox.'
const LIMIT_MESSAGE = `A conversation can include up to ${MAX_ASSISTANT_MAILS} emails. Start a new chat for more.`

/** The chosen mails that are still being read, and so aren't pending yet. */
const arriving = new Set<Promise<void>>()

/** Keeps the shown chat up with its answers, and with its mail as that gets other ids. */
export function listenForAssistantEvents(): () => void {
  const stops = [
    getBridge().ai.onAssistantEvent(handleAssistantEvent),
    keepReferences({ mailIds: shownMailIds, follow: followReplacedMail })
  ]
  return () => {
    for (const stop of stops) stop()
  }
}

/** Shows an empty chat, with this mail ready to go with its first question. */
export async function startChat(mailId: string | null): Promise<void> {
  if (mailId === null) show(newChat())
  else await withMail(mailId, (mail) => show(newChat(), mail && [mail]))
}

export async function openChat(chatId: string): Promise<void> {
  if (chatId === useAssistant.getState().chat.id) return
  const chat = await db.assistantChats.get(chatId)
  if (chat) show(chat)
}

export async function deleteChat(chatId: string): Promise<void> {
  // First: stopping its answer stores it once more.
  if (chatId === useAssistant.getState().chat.id) show(newChat())
  await db.assistantChats.delete(chatId)
}

/** Comes before the account's chats are deleted, or the shown one would be stored again. */
export function leaveChatsOfAccount(accountId: string): void {
  const { chat, pending } = useAssistant.getState()
  if (mentionsAccount(chat, accountId) || pending.some((mail) => mail.accountId === accountId)) show(newChat())
}

export function attachMail(mailId: string): Promise<void> {
  return withMail(mailId, (mail) => {
    const { chat, pending } = useAssistant.getState()
    const attached = attachedIds(chat, pending)
    if (attached.has(mailId)) return
    const { pushToast } = useUi.getState()
    if (attached.size >= MAX_ASSISTANT_MAILS) pushToast({ message: LIMIT_MESSAGE, tone: 'error' })
    else if (!mail) pushToast({ message: GONE_MESSAGE, tone: 'error' })
    else useAssistant.setState({ pending: [...pending, mail] })
  })
}

/** Asks what stands in the message box, with every mail that was chosen before. */
export async function sendInput(): Promise<void> {
  if (arriving.size > 0) await Promise.allSettled(arriving)
  const { input, setInput } = useAssistant.getState()
  if (askQuestion(input)) setInput('')
}

export function removePending(mailId: string): void {
  useAssistant.setState(({ pending }) => ({ pending: pending.filter((mail) => mail.mailId !== mailId) }))
}

export function attachedIds(chat: AssistantChat, pending: readonly ChatMail[]): ReadonlySet<string> {
  return new Set([...attachmentsOf(chat), ...pending].map(({ mailId }) => mailId))
}

function show(chat: AssistantChat, pending?: readonly ChatMail[]): void {
  stopAssistant()
  useAssistant.getState().showChat(chat, pending)
}

function withMail(mailId: string, take: (mail: ChatMail | undefined) => void): Promise<void> {
  const taken = pendingFor(mailId).then(take)
  arriving.add(taken)
  return taken.finally(() => arriving.delete(taken))
}

async function pendingFor(mailId: string): Promise<ChatMail | undefined> {
  const [mail, insight] = await Promise.all([findMessage(mailId), db.insights.get(mailId)])
  return mail && attachmentOf(mail, insight)
}

function shownMailIds(): readonly string[] {
  const { chat, pending } = useAssistant.getState()
  return [...Object.values(chat.mails), ...pending].map(({ mailId }) => mailId)
}

/** The stored chat alone would be written over by the next turn, or by one that is being stored just now. */
function followReplacedMail(replaced: readonly ReplacedRow[]): void {
  const targets = new Map(replaced.map(({ source, target }) => [source.id, target]))
  const targetOf = (mailId: string) => targets.get(mailId)
  const { chat, pending, commit } = useAssistant.getState()
  if (pending.some(({ mailId }) => targets.has(mailId))) {
    useAssistant.setState({ pending: pending.map((mail) => remapChatMail(mail, targetOf)) })
  }
  if (Object.values(chat.mails).some(({ mailId }) => targets.has(mailId))) commit(remapChat(chat, targetOf))
}
