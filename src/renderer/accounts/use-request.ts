import { useState } from 'react'
import { errorMessage } from '../state/error-message.ts'

/** The one request that a form has under way, and why the last one failed. */
export function useRequest(onBusyChange?: (busy: boolean) => void) {
  const [busy, setBusy] = useState(false)
  const [error, setError] = useState<string | null>(null)

  const run = async (request: () => Promise<void>, fallback: string): Promise<void> => {
    setError(null)
    setBusy(true)
    onBusyChange?.(true)
    try {
      await request()
    } catch (failure) {
      setError(errorMessage(failure, fallback))
    } finally {
      setBusy(false)
      onBusyChange?.(false)
    }
  }
  return { busy, error, setError, run }
}
