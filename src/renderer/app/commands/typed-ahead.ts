import { useCompose } from '../../composer/compose-store.ts'
import { isTyping } from '../../kit/is-typing.ts'
import { useUi } from '../../state/ui.ts'
import { isInDialog } from './on-screen.ts'

/** So long a draft may take to be drawn, whose editor may still be loading. */
const PATIENCE_MS = 3000

/**
 * Opens a draft or the assistant for a key. The letters that follow at once are kept for its text: as keys, they could
 * archive the mail.
 */
export async function openForTyping(open: () => unknown): Promise<void> {
  const waiting = new AbortController()
  const options = { capture: true, signal: waiting.signal }
  let typed = ''
  const keep = (event: KeyboardEvent) => {
    if (event.key.length > 1 || event.metaKey || event.ctrlKey) return
    // A key that is held opens the draft, and says nothing more.
    if (!event.repeat) typed += event.key
    event.preventDefault()
    event.stopPropagation()
  }
  const handOver = ({ target }: FocusEvent) => {
    if (!isTyping(target)) return
    waiting.abort()
    // The editor places its cursor in the same step.
    queueMicrotask(() => {
      if (typed !== '' && isPlaceToWrite(target)) document.execCommand('insertText', false, typed)
    })
  }
  document.addEventListener('keydown', keep, options)
  document.addEventListener('focusin', handOver, options)
  try {
    await open()
  } finally {
    if (useCompose.getState().draft || useUi.getState().assistantOpen) setTimeout(() => waiting.abort(), PATIENCE_MS)
    else waiting.abort()
  }
}

function isPlaceToWrite(target: EventTarget | null): boolean {
  return isInDialog(target) || (target instanceof Element && target.closest('[data-assistant]') !== null)
}
