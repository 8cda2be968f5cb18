import { useEffect, useMemo, useRef } from 'react'
import { PANE_LIMITS } from '../kit/pane-widths.ts'
import { ResizeHandle } from '../kit/resize-handle.tsx'
import { useIsWide } from '../kit/use-is-wide.ts'
import { useFolders } from '../mailbox/folders.ts'
import { hasCategoryTabs } from '../mailbox/list-view.ts'
import { idsOf } from '../mailbox/mail-list-model.ts'
import { useInboxActivity, useMailList, useSelfEmails } from '../mailbox/use-mail-list.ts'
import { useApp } from '../state/app.ts'
import { isFilterActive } from '../state/mail-filter.ts'
import { useUi } from '../state/ui.ts'
import { useFolderSync, useListedFolders } from '../sync/use-listed-folders.ts'
import { BulkActionBar } from './bulk-action-bar.tsx'
import { CategoryTabs } from './category-tabs.tsx'
import { EmptyState } from './empty-state.tsx'
import { ListHeader } from './list-header.tsx'
import type { ListVariant } from './list-lines.ts'
import { isOutgoing, olderMailFolders, scopeAccountIds } from './list-scope.ts'
import { OlderMailFooter } from './older-mail-footer.tsx'
import { StartFailure } from './start-failure.tsx'
import { useSelectedRow } from './use-selected-row.ts'
import { ViewTitle } from './view-title.tsx'
import { VirtualMailList } from './virtual-mail-list.tsx'

/** From this width on, a mail fits into one line. */
const SINGLE_LINE_MIN_WIDTH = 580

/** Where there is no room for all panes the list gives way before the sidebar, so that each edge follows the pointer. */
const GIVES_WAY_FIRST = 100_000

const NONE = [] as const

/** The middle pane of every view of mail. With `fill` nothing stands beside it. */
export function MailListPane({ fill }: { readonly fill: boolean }) {
  const view = useUi(({ view }) => view)
  const tab = useUi(({ tab }) => tab)
  const search = useUi(({ search }) => search)
  const filter = useUi(({ filter }) => filter)
  const checking = useUi(({ checked }) => checked.ids.size > 0)
  const width = useUi(({ paneWidths }) => paneWidths.list)
  const accounts = useApp(({ accounts }) => accounts)
  const startFailure = useApp(({ startFailure }) => startFailure)
  const layout = useApp(({ prefs }) => prefs.listLayout)
  const outgoing = useFolders(({ lists }) => isOutgoing(view, lists))

  const selfEmails = useSelfEmails()
  const folders = useListedFolders(view)
  const { rows, complete } = useMailList(view, tab, search, filter, selfEmails, folders, outgoing) ?? {}
  const summary = useInboxActivity(view, tab, filter, selfEmails)
  const loading = useFolderSync(view)
  useSelectedRow(rows)
  const ids = rows ? idsOf(rows) : NONE
  useEffect(() => useUi.getState().setVisibleIds(ids), [ids])

  const older = useMemo(() => {
    const accountIds = accounts.map(({ id }) => id)
    return olderMailFolders(view, folders, scopeAccountIds(view, filter, accountIds))
  }, [view, folders, filter, accounts])

  const scrollArea = useRef<HTMLDivElement>(null)
  const isWide = useIsWide(scrollArea, SINGLE_LINE_MIN_WIDTH)
  const variant: ListVariant = layout === 'card' ? 'card' : fill && isWide ? 'line' : 'row'
  const showsTabs = hasCategoryTabs(view) && search.trim() === ''

  return (
    <section
      aria-label="Mail"
      data-mail-list
      data-testid="mail-list"
      style={{ minWidth: PANE_LIMITS.list.min, ...(!fill && { width, flexShrink: GIVES_WAY_FIRST }) }}
      className={`relative flex flex-col ${fill ? 'flex-1' : 'border-line border-r-[0.5px]'}`}
    >
      {checking && rows ? <BulkActionBar rows={rows} fill={fill} /> : <ListHeader fill={fill} />}
      <ViewTitle />
      {showsTabs && <CategoryTabs unread={summary?.unread} />}
      <div
        ref={scrollArea}
        data-mail-list-scroll
        // It has the keyboard only while there are no rows yet to take it, and no Tab leads here.
        tabIndex={-1}
        className="min-h-0 flex-1 overflow-y-auto px-2 outline-hidden [overflow-anchor:none]"
      >
        {startFailure !== null && !rows?.length && <StartFailure message={startFailure} />}
        {/* A screen reader tells that a search finds nothing, but doesn't repeat an empty folder's note at each refresh. */}
        <div aria-live={search === '' ? 'off' : 'polite'}>
          {startFailure === null && rows?.length === 0 && (
            <EmptyState
              view={view}
              folders={older}
              search={search}
              filtered={isFilterActive(filter)}
              loading={loading || !complete}
            />
          )}
        </div>
        {rows && (
          <VirtualMailList
            key={layout}
            messages={rows}
            variant={variant}
            outgoing={outgoing}
            activity={(showsTabs && summary?.reminders) || NONE}
            scrollArea={scrollArea}
          />
        )}
        {complete && rows && view.kind !== 'label' && (
          <OlderMailFooter key={JSON.stringify(older)} folders={older} rows={rows.length} />
        )}
      </div>
      {!fill && (
        <ResizeHandle pane="list" label="Resize the mail list" width={width} onResize={useUi.getState().setPaneWidth} />
      )}
    </section>
  )
}
