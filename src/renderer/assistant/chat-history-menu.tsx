/*
 * Lists the stored chats in a popover, the last changed first, each to be opened or deleted. The
 * rows come from a live query and no copy of them is kept here, so a deletion only has to reach
 * the database. Opening and deleting go through the chat functions, which also stop an answer
 * under way when the shown chat is replaced.
 */
import { History, Trash2 } from 'lucide-react'
import { confirmAction } from '../kit/confirm.tsx'
import { formatListTime } from '../kit/formats.ts'
import { IconButton } from '../kit/icon-button.tsx'
import { PopoverClose, PopoverContent, PopoverRoot, PopoverTrigger } from '../kit/popover.tsx'
import { INNER_FOCUS_RING } from '../kit/styles.ts'
import { toastError } from '../state/toast-error.ts'
import type { AssistantChat } from '../store/assistant-chat.ts'
import { db } from '../store/database.ts'
import { useLiveQuery } from '../store/use-live-query.ts'
import { useAssistant } from './assistant-store.ts'
import { chatPreview } from './chat.ts'
import { deleteChat, openChat } from './chats.ts'
import { focusMessageBox } from './message-box.ts'

const LISTED_CHATS = 50

/** The way back to earlier chats. */
export function ChatHistoryMenu() {
  return (
    <PopoverRoot>
      <PopoverTrigger asChild>
        <IconButton label="Conversations" size="sm">
          <History size={17} />
        </IconButton>
      </PopoverTrigger>
      <PopoverContent aria-label="Conversations" align="end" className="max-h-[min(480px,80vh)] w-[360px]">
        <h2 className="px-3 py-1.5 font-semibold text-muted text-xs">Conversations</h2>
        <ChatList />
      </PopoverContent>
    </PopoverRoot>
  )
}

/** Reads the database only while the menu is open. */
function ChatList() {
  // Walks the updatedAt index backwards and ends at the limit, so a long history isn't read whole.
  // A new turn sets updatedAt and so moves its chat to the top; chats beyond the first 50 stay
  // stored but aren't listed.
  const chats = useLiveQuery('chats', () =>
    db.assistantChats.orderBy('updatedAt').reverse().limit(LISTED_CHATS).toArray()
  )
  // While the query is loading, chats is undefined and the list stays empty without this message.
  if (chats?.length === 0) return <p className="py-5 text-center text-muted text-sm">No conversations yet.</p>
  return (
    <ul>
      {chats?.map((chat) => (
        <ChatRow key={chat.id} chat={chat} />
      ))}
    </ul>
  )
}

function ChatRow({ chat }: { readonly chat: AssistantChat }) {
  // Selects a boolean, so a change of the store renders the row again only when its chat becomes
  // the shown one or stops being it.
  const shown = useAssistant((state) => state.chat.id === chat.id)
  // For the chat that is shown already, openChat does nothing, and just the focus moves.
  const open = () => {
    focusMessageBox()
    openChat(chat.id).catch((error) => toastError(error, 'Could not open this conversation.'))
  }
  const remove = async () => {
    if (!(await confirmAction('Delete this conversation?', 'Delete', 'It will be removed from the list.'))) return
    // If this chat is the shown one, deleteChat puts a new, empty one in its place first. A
    // failure is caught here because nothing awaits the click handler.
    await deleteChat(chat.id).catch((error) => toastError(error, 'Could not delete this conversation.'))
  }
  // The delete button stands beside the closing button, not inside it, so a click on it doesn't
  // open the chat. It is hidden by opacity alone and can still take the keyboard focus, which
  // makes it visible.
  return (
    <li className={`group flex items-center rounded-[9px] pr-1 ${shown ? 'bg-accent-soft' : 'hover:bg-fill'}`}>
      <PopoverClose
        aria-current={shown}
        onClick={open}
        className={`min-w-0 flex-1 rounded-[9px] py-1.5 pr-1 pl-3 text-left text-sm ${INNER_FOCUS_RING}`}
      >
        <span className="flex items-center gap-2">
          <span className="min-w-0 flex-1 truncate font-medium">{chat.title}</span>
          <span className="text-ink-secondary text-xs tabular-nums">{formatListTime(chat.updatedAt)}</span>
        </span>
        <span className="block truncate text-ink-secondary">{chatPreview(chat)}</span>
      </PopoverClose>
      <IconButton
        label="Delete conversation"
        size="sm"
        className="opacity-0 group-focus-within:opacity-100 group-hover:opacity-100"
        onClick={remove}
      >
        <Trash2 size={15} />
      </IconButton>
    </li>
  )
}
