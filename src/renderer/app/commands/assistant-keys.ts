import { focusMessageBox } from '../../assistant/message-box.ts'
import { closeAssistant, toggleAssistant } from '../../assistant/open-assistant.ts'
import { latinKey } from '../../kit/latin-key.ts'
import { useUi } from '../../state/ui.ts'
import type { View } from '../../state/view.ts'
import { isAskingAssistant, isBlocked } from './on-screen.ts'
import { openForTyping } from './typed-ahead.ts'

/** The waiting replies have a pane of their own, beside which there is no room for it. */
export function hasAssistant({ kind }: View): boolean {
  return kind !== 'replies'
}

export async function toggleAssistantForOpenMail(): Promise<void> {
  const { view, selectedMailId } = useUi.getState()
  if (hasAssistant(view)) await toggleAssistant(selectedMailId)
}

/** The keys that open and close the panel; they work while typing, too. Answers whether the key was one of them. */
export function handleAssistantKey(event: KeyboardEvent): boolean {
  const { metaKey, ctrlKey, altKey, shiftKey, repeat } = event
  const toggles = latinKey(event).toLowerCase() === 'j' && (metaKey || ctrlKey) && !altKey && !shiftKey
  if (!(toggles || leavesPanel(event)) || isBlocked() || !hasAssistant(useUi.getState().view)) return false
  // A repeat is claimed, too, or the menu bar would take it and the panel flicker.
  event.preventDefault()
  if (!toggles || (useUi.getState().assistantOpen && !repeat)) closeAssistant()
  else if (!repeat) void openForTyping(toggleAssistantForOpenMail)
  return true
}

/**
 * Keeps single keys from the mail behind the panel: a click on an answer takes the keyboard out of the message box,
 * and a question typed after it would archive mail. Its first letter leads back there.
 */
export function isKeyForAssistant({ key, metaKey, ctrlKey, altKey }: KeyboardEvent): boolean {
  if (metaKey || ctrlKey || altKey || key === 'Escape' || !isAskingAssistant()) return false
  if (key.length === 1 && key !== ' ') focusMessageBox()
  return true
}

function leavesPanel({ key, target, isComposing }: KeyboardEvent): boolean {
  const { assistantOpen, checked } = useUi.getState()
  if (key !== 'Escape' || isComposing || !assistantOpen) return false
  // Outside the panel, checked rows are cleared first.
  if (target === document.body) return checked.ids.size === 0
  return target instanceof Element && target.closest('[data-assistant]') !== null
}
