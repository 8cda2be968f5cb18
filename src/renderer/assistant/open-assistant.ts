import { useCompose } from '../composer/compose-store.ts'
import { toastError } from '../state/toast-error.ts'
import { useUi } from '../state/ui.ts'
import { db } from '../store/database.ts'
import { isUnderway, UNDERWAY_MESSAGE } from '../sync/mail-underway.ts'
import { useAssistant } from './assistant-store.ts'
import { GONE_MESSAGE, startChat } from './chats.ts'

/** What the button, the key and the menu do. */
export async function toggleAssistant(mailId: string | null): Promise<void> {
  if (useUi.getState().assistantOpen) closeAssistant()
  else await openAssistant(mailId).catch((error: unknown) => toastError(error, 'Could not open Pelliwick AI.'))
}

/** Goes on with the shown chat, unless it is opened from a mail that this chat doesn't know. */
export async function openAssistant(mailId: string | null): Promise<void> {
  const { chat, pending } = useAssistant.getState()
  const knows = [...pending, ...Object.values(chat.mails)].some((mail) => mail.mailId === mailId)
  if (mailId !== null && !knows) await startChat(mailId)
  useUi.getState().setAssistantOpen(true)
}

export function closeAssistant(): void {
  const { setAssistantOpen, readerExpanded, selectedMailId, toggleReaderExpanded } = useUi.getState()
  setAssistantOpen(false)
  // Nothing is left to be shown large, and the next mail shouldn't be.
  if (readerExpanded && selectedMailId === null && !useCompose.getState().draft) toggleReaderExpanded()
}

/** Shows a mail of the chat in the panel's place. Tells of its own failures. */
export async function openMailFromChat(mailId: string): Promise<void> {
  const { pushToast, setAssistantOpen, selectMail } = useUi.getState()
  try {
    const isHere = (await db.messages.get(mailId)) !== undefined
    if (isHere || isUnderway(mailId)) {
      setAssistantOpen(false)
      selectMail(mailId)
      if (!isHere) pushToast({ message: UNDERWAY_MESSAGE })
    } else {
      pushToast({ message: GONE_MESSAGE, tone: 'error' })
    }
  } catch (error) {
    toastError(error)
  }
}
