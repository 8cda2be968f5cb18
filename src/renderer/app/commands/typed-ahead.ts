import { useCompose } from '../../composer/compose-store.ts'
import { isInDialog, isTyping } from './on-screen.ts'

/** So long a draft may take to be drawn, whose editor may still be loading. */
const PATIENCE_MS = 3000

/** What was typed since a key began to open a draft that hasn't got the keyboard yet. */
let typed: string | undefined

/** Opens a draft for a key. The letters that follow at once are its text: as keys, they could archive the mail. */
export async function openForTyping(open: () => unknown): Promise<void> {
  const waiting = new AbortController()
  const { signal } = waiting
  signal.addEventListener('abort', () => {
    typed = undefined
  })
  typed = ''
  const handOver = ({ target }: FocusEvent) => {
    if (!isTyping(target)) return
    // The editor places its cursor in the same step.
    queueMicrotask(() => {
      if (typed && isInDialog(target)) document.execCommand('insertText', false, typed)
      waiting.abort()
    })
  }
  document.addEventListener('focusin', handOver, { signal })
  try {
    await open()
  } finally {
    if (useCompose.getState().draft) setTimeout(() => waiting.abort(), PATIENCE_MS)
    else waiting.abort()
  }
}

/** Keeps a key for the draft that is being opened, and answers whether there is one. */
export function typeAhead({ key, metaKey, ctrlKey }: KeyboardEvent): boolean {
  if (typed === undefined || key.length > 1 || metaKey || ctrlKey) return false
  typed += key
  return true
}
