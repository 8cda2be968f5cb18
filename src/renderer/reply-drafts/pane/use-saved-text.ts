import { useEffect, useRef, useState } from 'react'
import { singleFlight } from '../../../shared/single-flight.ts'
import { toastError } from '../../state/toast-error.ts'

/** Nobody who has just typed quits the program sooner. */
const SAVE_DELAY_MS = 200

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
  useEffect(() => {
    if (saver.isSettled(stored)) setTyped(null)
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
  /** What has been saved and hasn't come back from the store yet, and the last that has. */
  let saved: readonly string[] = []
  let timer: ReturnType<typeof setTimeout> | undefined
  const save = singleFlight(async () => {
    try {
      while (pending !== null) {
        const text = pending
        saved = [...saved, text]
        await persist(text)
        if (pending === text) pending = null
      }
      return true
    } catch (error) {
      toastError(error, 'Could not save your changes.')
      return false
    }
  })
  const flush = () => {
    // Also while a save is under way, or the next letters would set no timer.
    clearTimeout(timer)
    timer = undefined
    return save()
  }
  return {
    flush,
    /** Whether this stored text may show: nothing typed has still to be saved, or to come back from the store. */
    isSettled(stored: string) {
      const own = saved.lastIndexOf(stored)
      saved = own < 0 ? [] : saved.slice(own)
      return pending === null && saved.length <= 1
    },
    /** Doesn't wait for a pause: a program that ends would take all that was typed without one. */
    saveSoon(text: string) {
      pending = text
      timer ??= setTimeout(flush, SAVE_DELAY_MS)
    }
  }
}
