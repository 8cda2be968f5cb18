import { useEffect, useRef, useState } from 'react'
import { reserveFocus } from '../kit/focus-lost.ts'
import { errorMessage } from './error-message.ts'
import { toastError } from './toast-error.ts'

/** The one request that a form has under way, and why the last one failed. */
export function useRequest(onBusyChange?: (busy: boolean) => void) {
  const [busy, setBusy] = useState(false)
  const [error, setError] = useState<string | null>(null)
  const keyboardPlace = useRef<Element | null>(null)
  /** Whether the form is still on the screen when the request ends. */
  const shown = useRef(true)
  useEffect(() => {
    shown.current = true
    return () => {
      shown.current = false
    }
  }, [])

  // A field that is disabled loses the focus, and takes it again only once it is drawn enabled.
  useEffect(() => {
    const place = keyboardPlace.current
    return busy && place instanceof HTMLElement ? reserveFocus(place) : undefined
  }, [busy])

  /** A failure without words of its own shows the fallback; where there is none, it becomes a toast. */
  const run = async (request: () => Promise<void>, fallback = ''): Promise<void> => {
    keyboardPlace.current = document.activeElement
    setError(null)
    setBusy(true)
    onBusyChange?.(true)
    try {
      await request()
    } catch (failure) {
      const message = errorMessage(failure, fallback)
      if (message) setError(message)
      else toastError(failure)
    } finally {
      setBusy(false)
      onBusyChange?.(false)
    }
  }
  return { busy, error, setError, run, shown }
}
