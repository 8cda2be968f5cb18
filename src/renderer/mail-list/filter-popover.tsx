import { ListFilter } from 'lucide-react'
import { useState } from 'react'
import { IconButton } from '../kit/icon-button.tsx'
import { PopoverClose, PopoverContent, PopoverRoot, PopoverTrigger } from '../kit/popover.tsx'
import { linkButton, primaryButton } from '../kit/styles.ts'
import { useApp } from '../state/app.ts'
import { isFilterActive } from '../state/mail-filter.ts'
import { useUi } from '../state/ui.ts'
import { saveSetting } from '../store/preferences.ts'
import { type FilterDraft, FilterForm } from './filter-form.tsx'

/** The list's filter. Nothing changes behind the popover until "Done". */
export function FilterPopover() {
  const filter = useUi(({ filter }) => filter)
  const viewKind = useUi(({ view }) => view.kind)
  const layout = useApp(({ prefs }) => prefs.listLayout)
  const accounts = useApp(({ accounts }) => accounts)
  const [draft, setDraft] = useState<FilterDraft | null>(null)
  const active = isFilterActive(filter)
  const spansAccounts = viewKind !== 'account' && viewKind !== 'folder'
  const showsAccounts = spansAccounts && (accounts.length > 1 || filter.accountIds.length > 0)

  const apply = () => {
    if (!draft) return
    useUi.getState().setFilter(draft.filter)
    if (draft.layout !== layout) saveSetting({ listLayout: draft.layout })
    setDraft(null)
  }

  return (
    <PopoverRoot open={draft !== null} onOpenChange={(open) => setDraft(open ? { filter, layout } : null)}>
      <PopoverTrigger asChild>
        <IconButton label="Filter" size="lg" active={active || draft !== null} className="relative">
          <ListFilter size={19} strokeWidth={1.8} />
          {active && <span aria-hidden className="absolute top-1.5 right-1.5 size-2 rounded-full bg-accent" />}
        </IconButton>
      </PopoverTrigger>
      <PopoverContent
        align="start"
        sideOffset={8}
        collisionPadding={12}
        aria-label="Filter by"
        className="flex max-h-(--radix-popover-content-available-height) w-[380px] flex-col p-4"
      >
        <div className="mb-2 flex items-center justify-between">
          <h2 className="font-bold text-base">Filter by</h2>
          <PopoverClose className={linkButton}>Cancel</PopoverClose>
        </div>
        {/* Only the choices scroll: in a low window "Done" would be out of sight. */}
        <div className="-mx-4 min-h-0 overflow-y-auto px-4 py-1">
          {draft && <FilterForm draft={draft} accounts={accounts} showsAccounts={showsAccounts} onChange={setDraft} />}
        </div>
        <button type="button" className={`mt-3 w-full ${primaryButton}`} onClick={apply}>
          Done
        </button>
      </PopoverContent>
    </PopoverRoot>
  )
}
