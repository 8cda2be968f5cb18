import { useEffect } from 'react'
import { isFoldedAway, isSending, useCompose } from '../../composer/compose-store.ts'
import { sendComposer } from '../../composer/sending/send-composer.ts'
import { isTyping } from '../../kit/is-typing.ts'
import { latinKey } from '../../kit/latin-key.ts'
import { actionOfKey } from '../../mail-actions/keys.ts'
import { getBridge } from '../../state/bridge.ts'
import { closeMessage } from '../../state/close-message.ts'
import { toastError } from '../../state/toast-error.ts'
import { isUndoable } from '../../state/toasts.ts'
import { useUi } from '../../state/ui.ts'
import { undoUnannounced } from '../../sync/early-undo.ts'
import { handleAssistantKey, isKeyForAssistant } from './assistant-keys.ts'
import { runDesktopCommand } from './desktop-commands.ts'
import { runMailKey, takesMailKey } from './mail-keys.ts'
import { isBlocked, isInDialog, isInMailList, isMailListShown } from './on-screen.ts'
import { scrollMail } from './scroll-mail.ts'

/** The window's keys, for as long as the layout is there. */
export function useShortcuts(): void {
  useEffect(() => {
    const stop = getBridge().system.desktop?.onCommand((name) => {
      runDesktopCommand(name).catch(toastError)
    })
    window.addEventListener('keydown', handleKey)
    return () => {
      stop?.()
      window.removeEventListener('keydown', handleKey)
    }
  }, [])
}

function handleKey(event: KeyboardEvent): void {
  if (event.defaultPrevented || handleSidebarKey(event) || handleAssistantKey(event)) return
  if (isTyping(event.target) || isTyping() || isInDialog(event.target) || isBlocked()) return
  if (isKeyForAssistant(event)) return
  if (handleCheckKey(event) || scrollMail(event) || undoWithKey(event) || sendAgainWithKey(event)) {
    event.preventDefault()
    return
  }
  const key = latinKey(event)
  if (event.metaKey || event.ctrlKey || event.altKey || !takesMailKey(key)) return
  event.preventDefault()
  // The next mail opens at once: a key that is held would archive one after the other.
  if (event.repeat && actionOfKey(key)) return
  runMailKey(key).catch(toastError)
}

/** Works while typing, too. A repeat is claimed but does nothing, or a held key would flicker. */
function handleSidebarKey(event: KeyboardEvent): boolean {
  if (!(event.metaKey || event.ctrlKey) || event.altKey || !isSlash(event)) return false
  if (isBlocked()) return true
  event.preventDefault()
  if (!event.repeat) useUi.getState().toggleSidebar()
  return true
}

/** The physical slash key types "-" on many keyboards, and there it is Zoom Out. */
function isSlash({ key, code }: KeyboardEvent): boolean {
  return key === '/' || (code === 'Slash' && key !== '-')
}

/** The notice that offers to take an action back goes before the Tab key gets there. */
function undoWithKey(event: KeyboardEvent): boolean {
  const { metaKey, ctrlKey, altKey, shiftKey } = event
  if (latinKey(event).toLowerCase() !== 'z' || !(metaKey || ctrlKey) || altKey || shiftKey) return false
  if (undoUnannounced()) return true
  const { toasts, dismissToast } = useUi.getState()
  const toast = toasts.findLast(isUndoable)
  if (!toast) return false
  toast.action?.run()
  dismissToast(toast.id)
  return true
}

/** The keyboard leaves a letter that is sent. Should it come back, the same keys send it again: only as it was tried. */
function sendAgainWithKey(event: KeyboardEvent): boolean {
  const compose = useCompose.getState()
  if (event.key !== 'Enter' || !(event.metaKey || event.ctrlKey) || isSending(compose)) return false
  if (compose.draft?.messageId === undefined || isFoldedAway(compose)) return false
  if (!event.repeat) void sendComposer()
  return true
}

const RANGE_KEYS: Readonly<Record<string, 1 | -1>> = { ArrowDown: 1, J: 1, ArrowUp: -1, K: -1 }

/** The keys that check rows and close the mail; answers whether the key was one of them. */
function handleCheckKey(event: KeyboardEvent): boolean {
  const { shiftKey, metaKey, ctrlKey, altKey } = event
  const key = latinKey(event)
  const { checkAll, extendChecked, clearChecked, toggleChecked, checked, selectedMailId } = useUi.getState()
  if (metaKey || ctrlKey || altKey) {
    if (key.toLowerCase() !== 'a' || altKey || shiftKey || !isInMailList()) return false
    checkAll()
    return true
  }
  const direction = shiftKey ? RANGE_KEYS[key] : undefined
  // Only the mail list shows what is checked, and the next key might move it to the Trash.
  if ((direction || key === 'x') && !isMailListShown()) return false
  if (direction) {
    extendChecked(direction)
    return true
  }
  if (key === 'Escape' && checked.ids.size > 0) {
    clearChecked()
    return true
  }
  if (selectedMailId === null) return false
  const compose = useCompose.getState()
  if (key === 'Escape' && (!compose.draft || isFoldedAway(compose)) && !useUi.getState().assistantOpen) {
    closeMessage()
    return true
  }
  if (key !== 'x') return false
  toggleChecked(selectedMailId)
  return true
}
