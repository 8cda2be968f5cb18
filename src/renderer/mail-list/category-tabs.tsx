/*
 * Draws the tabs All and Unread and one for each category that the filter keeps. Which one is
 * shown comes from `activeTab`, which weighs the stored tab against the filter, so the stored tab
 * alone doesn't tell. A click only writes to the ui store; the subscriptions then render the row
 * anew.
 */
import { stepWithArrows } from '../kit/step-with-arrows.ts'
import { FOCUS_RING } from '../kit/styles.ts'
import type { MailCounts } from '../mailbox/mail-counts.ts'
import { activeTab, CATEGORY_LABELS, type ListTab } from '../state/mail-filter.ts'
import { useUi } from '../state/ui.ts'
import { showFocused } from './show-focused.ts'

interface Tab {
  readonly id: ListTab
  readonly label: string
  readonly unread: number
}

/** Unknown counts are no counts. */
export function CategoryTabs({ unread }: { readonly unread: MailCounts['byTab'] | undefined }) {
  const filter = useUi(({ filter }) => filter)
  const shown = useUi(({ tab, filter }) => activeTab(tab, filter))
  const categories = filter.categories.map((category) => ({
    id: category,
    label: CATEGORY_LABELS[category],
    unread: unread?.[category] ?? 0
  }))
  // All adds up the kept categories only: with 2 and 3 unread it has 5, and a category that is
  // filtered out adds nothing. Unread gets a fixed 0 and so never shows a dot.
  const tabs: readonly Tab[] = [
    { id: 'all', label: 'All', unread: categories.reduce((sum, each) => sum + each.unread, 0) },
    { id: 'unread', label: 'Unread', unread: 0 },
    ...categories
  ]
  // Only the shown tab has a `tabIndex` of 0, so the Tab key stops once in the whole row and the
  // arrow keys do the rest. The dot is left out on the shown tab.
  return (
    <div
      role="tablist"
      aria-label="Mail categories"
      onKeyDown={stepWithArrows}
      onFocus={showFocused}
      // A plain wheel is all that many have to reach the last tabs in a narrow pane.
      onWheel={({ currentTarget, deltaX, deltaY }) => {
        // A wheel or touchpad that reports sideways movement is left to the browser, which scrolls
        // the row by itself; adding `deltaY` as well would move it twice.
        if (deltaX === 0) currentTarget.scrollLeft += deltaY
      }}
      className="scroll-row -mt-1 flex shrink-0 gap-1 pt-1 pb-2"
    >
      {tabs.map(({ id, label, unread: count }) => (
        <button
          key={id}
          type="button"
          role="tab"
          aria-selected={id === shown}
          tabIndex={id === shown ? 0 : -1}
          onClick={() => useUi.getState().setTab(id)}
          className={`flex h-8 shrink-0 items-center gap-1.5 rounded-full px-3 transition-colors ${FOCUS_RING} ${id === shown ? 'bg-fill-strong font-medium' : 'text-muted hover:bg-fill hover:text-ink'}`}
        >
          {label}
          {id !== shown && count > 0 && (
            <span
              role="img"
              aria-label="Has unread"
              className="size-1.5 rounded-full bg-accent forced-colors:bg-[CanvasText]"
            />
          )}
        </button>
      ))}
    </div>
  )
}
