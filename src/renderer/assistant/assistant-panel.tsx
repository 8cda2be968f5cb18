/*
 * Puts the assistant's header, timeline and message box into the place of the reader. The three
 * share no props: each reads the chat from `useAssistant`, while the window's state, such as the
 * selected mail and the expanded reader, comes from `useUi`. The panel closes itself when another
 * mail gets selected, and that subscription ends when it is taken off the page.
 */
import { Maximize2, Minimize2, SquarePen, X } from 'lucide-react'
import { useEffect } from 'react'
import { IconButton } from '../kit/icon-button.tsx'
import { SparkleIcon } from '../kit/icons.tsx'
import { READER_PLACE } from '../kit/pane-widths.ts'
import { ToolbarGroup } from '../kit/toolbar-group.tsx'
import { toastError } from '../state/toast-error.ts'
import { useUi } from '../state/ui.ts'
import { AssistantComposer } from './assistant-composer.tsx'
import { useAssistant } from './assistant-store.ts'
import { AssistantTimeline } from './assistant-timeline.tsx'
import { ChatHistoryMenu } from './chat-history-menu.tsx'
import { startChat } from './chats.ts'
import { focusMessageBox } from './message-box.ts'
import { closeAssistant } from './open-assistant.ts'

/** The chat about the user's mail, in the reader's place. */
export function AssistantPanel() {
  // Whoever chooses another mail wants to read it.
  useEffect(
    () =>
      useUi.subscribe(({ selectedMailId }, previous) => {
        // The listener runs for each change in `useUi`, expanding the reader included, so it has
        // to compare the ids. Without that, the header's own button would close the panel.
        if (selectedMailId !== previous.selectedMailId) closeAssistant()
      }),
    []
  )
  return (
    <section aria-label="Pelliwick AI" data-assistant style={READER_PLACE} className="flex flex-1 flex-col">
      <AssistantHeader />
      <AssistantTimeline />
      <AssistantComposer />
    </section>
  )
}

function AssistantHeader() {
  // Before the first question, the subject of the first pending mail stands in for the title. If
  // there is no such mail or its subject is empty, the chat's own title shows.
  const title = useAssistant(({ chat, pending }) => (chat.turns.length === 0 && pending[0]?.subject) || chat.title)
  const expanded = useUi(({ readerExpanded }) => readerExpanded)
  const startAnew = () => {
    // Focus moves at once, without waiting for the new chat, so the user can type while its mail
    // is being read.
    focusMessageBox()
    // Reads the selection at the click, so the header needn't be drawn again whenever it changes.
    startChat(useUi.getState().selectedMailId).catch((error) => toastError(error, 'Could not start a new chat.'))
  }
  return (
    <header className="drag-region flex h-[68px] shrink-0 items-center gap-2.5 pr-window-controls pl-6">
      <span className="text-accent-ink">
        <SparkleIcon />
      </span>
      <h1 className="min-w-0 flex-1 truncate font-semibold text-base">{title}</h1>
      <ToolbarGroup label="Chat">
        <IconButton
          label={expanded ? 'Show mail list' : 'Expand'}
          size="sm"
          onClick={useUi.getState().toggleReaderExpanded}
        >
          {expanded ? <Minimize2 size={16} /> : <Maximize2 size={16} />}
        </IconButton>
        <IconButton label="New chat" size="sm" onClick={startAnew}>
          <SquarePen size={16} />
        </IconButton>
        <ChatHistoryMenu />
        <IconButton label="Back to email (Esc)" size="sm" onClick={closeAssistant}>
          <X size={18} />
        </IconButton>
      </ToolbarGroup>
    </header>
  )
}
