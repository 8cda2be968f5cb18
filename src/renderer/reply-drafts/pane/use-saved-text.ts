import { useEffect, useRef, useState } from 'react'
import { singleFlight } from '../../../shared/single-flight.ts'
import { toastError } from '../../state/toast-error.ts'

const SAVE_DELAY_MS = 500

interface SavedText {
  readonly text: string
  change(text: string): void
  /** Saves at once, and answers whether what is shown is now what is stored. */
  flush(): Promise<boolean>
}

/** A field's text that saves itself. What was typed stays in sight, and due to be saved, until it is stored. */
export function useSavedText(stored: string, persist: (text: string) => Promise<unknown>): SavedText {
  const [typed, setTyped] = useState<string | null>(null)
  const latestPersist = useRef(persist)
  const [saver] = useState(() => createSaver((text) => latestPersist.current(text)))
  useEffect(() => {
    latestPersist.current = persist
  })
  // biome-ignore lint/correctness/useExhaustiveDependencies: a new stored text takes the place of a typed one that was saved.
  useEffect(() => {
    if (!saver.isPending()) setTyped(null)
  }, [stored, saver])
  useEffect(() => () => void saver.flush(), [saver])
  return {
    text: typed ?? stored,
    change(text) {
      setTyped(text)
      saver.saveSoon(text)
    },
    flush: saver.flush
  }
}

function createSaver(persist: (text: string) => Promise<unknown>) {
  let pending: string | null = null
  let timer: ReturnType<typeof setTimeout> | undefined
  const save = singleFlight(async () => {
    clearTimeout(timer)
    try {
      while (pending !== null) {
        const text = pending
        await persist(text)
        if (pending === text) pending = null
      }
      return true
    } catch (error) {
      toastError(error, 'Could not save your changes.')
      return false
    }
  })
  const flush = () => save()
  return {
    flush,
    isPending: () => pending !== null,
    saveSoon(text: string) {
      pending = text
      clearTimeout(timer)
      timer = setTimeout(flush, SAVE_DELAY_MS)
    }
  }
}
