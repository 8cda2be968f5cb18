/*
 * Lets the user search for a mail and attach it to the assistant's chat. Typing changes the query,
 * a hook looks up the matches after a short pause, and choosing a row closes the popover and hands
 * the mail's id to attachMail. Mails that went with an earlier question or are still pending carry
 * a check mark and can't be chosen again.
 */
import { Check, Plus } from 'lucide-react'
import { useEffect, useState } from 'react'
import { formatListTime } from '../kit/formats.ts'
import { IconButton } from '../kit/icon-button.tsx'
import { displayName } from '../kit/people.ts'
import { PopoverClose, PopoverContent, PopoverRoot, PopoverTrigger } from '../kit/popover.tsx'
import { fieldClass, INNER_FOCUS_RING } from '../kit/styles.ts'
import { latestMatching } from '../mailbox/lookup/find-mail.ts'
import { subjectOf } from '../mailbox/lookup/lookup-words.ts'
import { toastError } from '../state/toast-error.ts'
import type { MessageRow } from '../store/message-row.ts'
import { useAssistant } from './assistant-store.ts'
import { attachedIds, attachMail } from './chats.ts'
import { focusMessageBox } from './message-box.ts'

const PICKER_LIMIT = 8
const TYPING_PAUSE_MS = 150

/** Finds a mail to go with the next question. */
export function AttachMailMenu({ disabled }: { readonly disabled: boolean }) {
  return (
    <PopoverRoot>
      <PopoverTrigger asChild>
        <IconButton label="Attach an email" disabled={disabled}>
          <Plus size={19} />
        </IconButton>
      </PopoverTrigger>
      <PopoverContent aria-label="Attach an email" side="top" align="start" sideOffset={14} className="w-[380px]">
        <Picker />
      </PopoverContent>
    </PopoverRoot>
  )
}

/** There only while the menu is open, and its search text with it. */
function Picker() {
  const [query, setQuery] = useState('')
  const rows = usePickerResults(query)
  // Two selectors, each returning a value that the store holds. A single one that built a new
  // object would look changed at every read.
  const attached = attachedIds(
    useAssistant(({ chat }) => chat),
    useAssistant(({ pending }) => pending)
  )
  return (
    <>
      <input
        aria-label="Search emails to add"
        placeholder="Search emails to add…"
        value={query}
        onChange={({ target }) => setQuery(target.value)}
        className={`${fieldClass} mb-1`}
      />
      {rows?.length === 0 && <p className="py-5 text-center text-muted text-sm">No emails match.</p>}
      {rows?.map((row) => (
        <PopoverClose
          key={row.id}
          disabled={attached.has(row.id)}
          onClick={() => {
            // The mail is still being read when the popover closes. A question sent in the
            // meantime isn't asked without it, as sendInput waits for mails that are on their way.
            focusMessageBox()
            attachMail(row.id).catch(toastError)
          }}
          className={`block w-full rounded-[9px] px-3 py-1.5 text-left text-sm enabled:hover:bg-fill-strong disabled:opacity-50 ${INNER_FOCUS_RING}`}
        >
          <span className="flex items-center gap-2">
            <span className="min-w-0 flex-1 truncate font-medium">{displayName(row.from)}</span>
            {attached.has(row.id) ? (
              <Check aria-hidden size={15} className="text-accent-ink" />
            ) : (
              <span className="text-ink-secondary text-xs tabular-nums">{formatListTime(row.date)}</span>
            )}
          </span>
          <span className="block truncate text-ink-secondary">{subjectOf(row)}</span>
        </PopoverClose>
      ))}
    </>
  )
}

/**
 * Gives undefined until the first search is done, so that "No emails match." doesn't flash up.
 * Later the old rows stay until new ones arrive, and also when a search fails.
 */
function usePickerResults(query: string): readonly MessageRow[] | undefined {
  const [rows, setRows] = useState<readonly MessageRow[]>()
  useEffect(() => {
    // Belongs to this query alone. A search that has begun can't be called back, so a slow result
    // for "le" could otherwise replace the rows for "lease".
    let current = true
    const search = () =>
      latestMatching(query, PICKER_LIMIT).then(
        (found) => current && setRows(found),
        (error: unknown) => console.error('[pelliwick] attach picker search failed', error)
      )
    // The empty query of a menu just opened is searched without the pause. Each key typed clears
    // the timer before, so only a rest of 150 ms starts a search.
    const timer = setTimeout(search, query === '' ? 0 : TYPING_PAUSE_MS)
    return () => {
      current = false
      clearTimeout(timer)
    }
  }, [query])
  return rows
}
