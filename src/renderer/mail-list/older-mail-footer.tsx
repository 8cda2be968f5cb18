import { useCallback, useEffect, useRef, useState, useSyncExternalStore } from 'react'
import { Spinner } from '../kit/spinner.tsx'
import { pillTinted } from '../kit/styles.ts'
import type { FolderReference } from '../mailbox/folders.ts'
import { toastError } from '../state/toast-error.ts'
import { folderKey } from '../store/mail-identity.ts'
import { useLiveQuery } from '../store/use-live-query.ts'
import { hasOlderMailIn, loadOlderMailIn, olderMailLoads, subscribeOlderMailLoads } from '../sync/older-mail.ts'

/** So far below the view that the next page is there before the user is. */
const PREFETCH_MARGIN = '0px 0px 320px 0px'

/** What has been stored shows in the list by then. */
const SHOWN_AFTER_MS = 100

/** How many rows are worth a press. */
const ROWS_PER_PRESS = 10

interface OlderMailFooterProps {
  readonly folders: readonly FolderReference[]
  /** How many rows the list above has. */
  readonly rows: number
}

/** The end of the list, which fetches older mail as it comes near. */
export function OlderMailFooter({ folders, rows }: OlderMailFooterProps) {
  const keys = folders.map(({ accountId, folder }) => folderKey(accountId, folder))
  const hasOlder = useLiveQuery(`older mail ${keys.join()}`, () => hasOlderMailIn(folders))
  const loads = useSyncExternalStore(subscribeOlderMailLoads, olderMailLoads)
  const [loading, setLoading] = useState(false)
  const running = useRef(false)
  const footer = useRef<HTMLDivElement>(null)

  const rowsNow = useRef(rows)
  useEffect(() => {
    rowsNow.current = rows
  }, [rows])

  const load = useCallback(
    async (untilSomeShow = false) => {
      if (running.current || !hasOlder) return
      running.current = true
      setLoading(true)
      try {
        const before = rowsNow.current
        // A page may hold little for this list: All Mail has what lies in the inbox, too, and the archive doesn't show it.
        while ((await loadOlderMailIn(folders)).added > 0 && untilSomeShow) {
          await new Promise((resolve) => setTimeout(resolve, SHOWN_AFTER_MS))
          if (rowsNow.current >= before + ROWS_PER_PRESS || !footer.current) break
        }
      } catch (error) {
        toastError(error, 'Could not load older mail.')
      } finally {
        running.current = false
        setLoading(false)
      }
    },
    [folders, hasOlder]
  )

  useEffect(() => {
    const element = footer.current
    if (!element || !hasOlder) return
    const observer = new IntersectionObserver(
      ([entry]) => {
        if (entry?.isIntersecting) void load()
      },
      { root: element.closest('[data-mail-list-scroll]'), rootMargin: PREFETCH_MARGIN }
    )
    observer.observe(element)
    return () => observer.disconnect()
  }, [load, hasOlder])

  if (hasOlder === undefined) return null
  const busy = loading || keys.some((key) => loads.has(key))
  return (
    <div ref={footer} className="grid min-h-16 place-items-center py-3 text-muted text-sm">
      {busy ? (
        <span role="status" className="flex items-center gap-2">
          <Spinner />
          Loading older mail…
        </span>
      ) : hasOlder ? (
        // Scrolling here is enough. As a stop of the Tab key it would take everyone from their row to the list's end.
        <button type="button" tabIndex={-1} className={pillTinted} onClick={() => void load(true)}>
          Load older mail
        </button>
      ) : (
        rows > 0 && 'No older mail'
      )}
    </div>
  )
}
