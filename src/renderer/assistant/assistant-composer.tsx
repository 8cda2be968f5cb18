/*
 * Shows the foot of the assistant's panel: a message box while the AI can be used, otherwise a
 * line on why not and a button towards a remedy. The text being typed lives in `useAssistant`, not
 * in the component, so other code can read or replace it. Sending goes through `sendInput`,
 * stopping through `stopAssistant`, and one round button serves both, depending on whether a run
 * is on.
 */
import { ArrowUp, Square } from 'lucide-react'
import type { KeyboardEvent } from 'react'
import { canUseAi, hasAiAccess, wayToAi } from '../insights/ai-access.ts'
import { BELOW_NOTICES, FOCUS_RING, pillPrimary } from '../kit/styles.ts'
import { undoAtOnce } from '../kit/undo-at-once.ts'
import { useApp } from '../state/app.ts'
import { offerAi, stopAssistant } from './ask.ts'
import { useAssistant } from './assistant-store.ts'
import { AttachMailMenu } from './attach-mail-menu.tsx'
import { sendInput } from './chats.ts'

const BOX = 'flex rounded-[26px] border-[0.5px] border-line bg-surface p-2 shadow-soft'

/** Where the user asks, or learns why they can't. */
export function AssistantComposer() {
  const usable = useApp(({ ai }) => canUseAi(ai))
  return (
    <div className={`mx-auto w-full max-w-[760px] shrink-0 px-6 pb-5 ${BELOW_NOTICES}`}>
      {usable ? <MessageBox /> : <Unavailable />}
    </div>
  )
}

function MessageBox() {
  const input = useAssistant(({ input }) => input)
  // Selects a boolean instead of the run itself, so the box isn't drawn again with each piece of a
  // streaming answer.
  const running = useAssistant(({ run }) => run !== null)
  const { setInput } = useAssistant.getState()
  const onKeyDown = (event: KeyboardEvent) => {
    // Shift+Enter makes a new line. While an input method is composing, as for Japanese, Enter
    // confirms the chosen characters and must not send half a word.
    if (event.key !== 'Enter' || event.shiftKey || event.nativeEvent.isComposing) return
    // Without this the textarea would also insert a line break.
    event.preventDefault()
    void sendInput()
  }
  // An empty text disables the button only when nothing runs, since it must stay clickable as
  // Stop. Spaces alone count as empty.
  return (
    <div className={`${BOX} items-end gap-1.5 transition-colors has-[textarea:focus]:border-accent`}>
      <AttachMailMenu disabled={running} />
      <textarea
        ref={undoAtOnce}
        // biome-ignore lint/a11y/noAutofocus: whoever opens the panel wants to ask.
        autoFocus
        data-message-box
        dir="auto"
        aria-label="Ask Pelliwick AI"
        placeholder="Ask Pelliwick AI"
        value={input}
        onChange={({ target }) => setInput(target.value)}
        onKeyDown={onKeyDown}
        className="field-sizing-content max-h-[220px] min-w-0 flex-1 select-text resize-none bg-transparent py-1.5 text-[15px] leading-6 placeholder:text-muted focus:outline-hidden"
      />
      <button
        type="button"
        aria-label={running ? 'Stop' : 'Send'}
        title={running ? 'Stop' : 'Send (Enter)'}
        disabled={!running && input.trim() === ''}
        onClick={running ? stopAssistant : sendInput}
        className={`grid size-9 shrink-0 place-items-center rounded-full bg-accent text-white transition-colors enabled:hover:bg-accent-hover disabled:opacity-40 ${FOCUS_RING}`}
      >
        {running ? <Square size={13} fill="currentColor" /> : <ArrowUp size={18} />}
      </button>
    </div>
  )
}

function Unavailable() {
  const signedIn = useApp(({ ai }) => hasAiAccess(ai))
  // Someone who has access but can't use the AI is out of quota. For anyone else, `wayToAi` picks
  // the words and the action. The button's `offerAi` makes the same distinction.
  const { text, action } = signedIn
    ? { text: 'You have used this month’s Pelliwick AI quota.', action: 'Upgrade plan' }
    : wayToAi('Sign in to Pelliwick AI to chat about your email.')
  return (
    <div className={`${BOX} items-center gap-3 pl-5`}>
      <p className="flex-1 text-ink-secondary">{text}</p>
      <button
        type="button"
        // biome-ignore lint/a11y/noAutofocus: with the keyboard elsewhere, Escape would not close the panel.
        autoFocus
        className={pillPrimary}
        onClick={offerAi}
      >
        {action}
      </button>
    </div>
  )
}
