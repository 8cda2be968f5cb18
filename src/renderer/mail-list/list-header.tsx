import { AssistantButton } from '../assistant/assistant-button.tsx'
import { SearchField } from '../kit/search-field.tsx'
import { useApp } from '../state/app.ts'
import { useUi } from '../state/ui.ts'
import { useFolderSyncing } from '../sync/use-listed-folders.ts'
import { FilterPopover } from './filter-popover.tsx'
import { RefreshButton } from './refresh-button.tsx'

/** The top of the list: refresh, search and filter. */
export function ListHeader({ fill }: { readonly fill: boolean }) {
  const view = useUi(({ view }) => view)
  const syncingInboxes = useApp(({ syncing }) => syncing)
  const syncingFolders = useFolderSyncing(view)
  return (
    <header
      className={`drag-region flex h-[68px] shrink-0 items-center gap-2 px-4 ${fill ? 'pr-window-controls' : ''}`}
    >
      <RefreshButton syncing={syncingInboxes || syncingFolders} />
      <MailSearch />
      <div className="ml-auto">
        <FilterPopover />
      </div>
      {fill && <AssistantButton />}
    </header>
  )
}

function MailSearch() {
  const search = useUi(({ search }) => search)
  const { setSearch } = useUi.getState()
  return <SearchField label="Search mail" search={search} onSearch={setSearch} className="min-w-0 max-w-[400px]" />
}
