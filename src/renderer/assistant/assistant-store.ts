import { create } from 'zustand'
import { newId } from '../state/new-id.ts'
import { toastError } from '../state/toast-error.ts'
import type { AssistantChat, ChatMail } from '../store/assistant-chat.ts'
import { db } from '../store/database.ts'
import { emptyChat, withoutUnansweredCall } from './chat.ts'

/** The request in flight. It always answers the shown chat: showing another ends it. */
export interface AssistantRun {
  readonly requestId: string
  readonly phase: 'thinking' | 'searching' | 'reading' | 'writing'
  readonly streamed: string
}

interface AssistantState {
  readonly chat: AssistantChat
  /** The mails that go with the next question. */
  readonly pending: readonly ChatMail[]
  readonly run: AssistantRun | null
  /** Why the last request failed. */
  readonly error: string | null
  readonly input: string
}

interface AssistantActions {
  showChat(chat: AssistantChat, pending?: readonly ChatMail[]): void
  /** Shows the next state of the shown chat, and stores it. */
  commit(chat: AssistantChat): void
  setInput(input: string): void
}

/** What the assistant's panel shows. Whether it is open is the window's matter, and stands in `useUi`. */
export const useAssistant = create<AssistantState & AssistantActions>()((set) => ({
  chat: newChat(),
  pending: [],
  run: null,
  error: null,
  input: '',

  showChat: (chat, pending = []) => set({ chat, pending, run: null, error: null }),
  commit(chat) {
    set({ chat })
    if (chat.turns.length === 0) return
    db.assistantChats
      .put(withoutUnansweredCall(chat))
      .catch((error: unknown) => toastError(error, 'Could not save this conversation.'))
  },
  setInput: (input) => set({ input })
}))

export function newChat(): AssistantChat {
  return emptyChat(newId('chat'), Date.now())
}
