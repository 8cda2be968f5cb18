import { RotateCw, Search, X } from 'lucide-react'
import { useEffect, useRef } from 'react'
import { IconButton } from '../kit/icon-button.tsx'
import { useApp } from '../state/app.ts'
import { useUi } from '../state/ui.ts'
import { refreshMail } from '../sync/sync-folders.ts'
import { useFolderSyncing } from '../sync/use-listed-folders.ts'
import { FilterPopover } from './filter-popover.tsx'

/** The top of the list: refresh, search and filter. */
export function ListHeader({ fill }: { readonly fill: boolean }) {
  const view = useUi(({ view }) => view)
  const syncingInboxes = useApp(({ syncing }) => syncing)
  const syncingFolders = useFolderSyncing(view)
  return (
    <header
      className={`drag-region flex h-[68px] shrink-0 items-center gap-2 px-4 ${fill ? 'pr-window-controls' : ''}`}
    >
      <IconButton label="Refresh" size="lg" onClick={() => void refreshMail()}>
        <RotateCw size={18} strokeWidth={1.8} className={syncingInboxes || syncingFolders ? 'animate-spin' : ''} />
      </IconButton>
      <SearchField />
      <div className="ml-auto">
        <FilterPopover />
      </div>
    </header>
  )
}

function SearchField() {
  const search = useUi(({ search }) => search)
  const { setSearch } = useUi.getState()
  const input = useRef<HTMLInputElement>(null)

  useEffect(() => {
    const focus = () => input.current?.focus()
    window.addEventListener('pelliwick:focus-search', focus)
    return () => window.removeEventListener('pelliwick:focus-search', focus)
  }, [])

  return (
    <label className="no-drag flex h-10 min-w-0 max-w-[400px] flex-1 items-center gap-2 rounded-full border border-transparent bg-fill pr-1.5 pl-3.5 transition-colors focus-within:border-accent">
      <Search aria-hidden size={17} className="shrink-0 text-muted" />
      <input
        ref={input}
        aria-label="Search mail"
        placeholder="Search mail"
        value={search}
        onChange={({ target }) => setSearch(target.value)}
        onKeyDown={(event) => {
          if (event.key !== 'Escape') return
          event.preventDefault()
          setSearch('')
          input.current?.blur()
        }}
        className="min-w-0 flex-1 select-text bg-transparent focus:outline-hidden placeholder:text-muted"
      />
      {search !== '' && (
        <IconButton label="Clear search" className="size-7 text-muted" onClick={() => setSearch('')}>
          <X size={15} />
        </IconButton>
      )}
    </label>
  )
}
