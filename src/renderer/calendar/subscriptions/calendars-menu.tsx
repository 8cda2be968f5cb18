/*
 * Offers a popover with a row for the schedules and one per subscribed calendar, each of which can
 * be shown or hidden. Rows draw on the calendar store, the hidden ids, the cached feeds and the
 * clock. Adding and editing lead to a dialog that is kept outside the popover, so it survives the
 * popover's closing.
 */
import { ChevronDown, Plus } from 'lucide-react'
import { useState } from 'react'
import type { Calendar } from '../../../shared/calendar/subscriptions.ts'
import { menuSeparator } from '../../kit/menu-styles.ts'
import { PopoverContent, PopoverRoot, PopoverTrigger } from '../../kit/popover.tsx'
import { INNER_FOCUS_RING, pillTinted } from '../../kit/styles.ts'
import { useSharedQuery } from '../../mailbox/use-shared-query.ts'
import { useApp } from '../../state/app.ts'
import { useNow } from '../../state/clock.ts'
import { toastError } from '../../state/toast-error.ts'
import { cachedFeeds } from '../../store/calendar-feeds.ts'
import { setCalendarHidden } from './calendar-actions.ts'
import { CalendarDialog } from './calendar-dialog.tsx'
import { CalendarOptions } from './calendar-options.tsx'
import { CalendarRow } from './calendar-row.tsx'
import { useCalendars } from './calendars-store.ts'
import { calendarDetail, calendarSyncLine } from './detail-lines.ts'
import { isCalendarHidden, TODOS_CALENDAR, useHiddenIds } from './hidden-calendars.ts'
import { refreshSyncStatus } from './keep-feeds-fresh.ts'

/** Which calendars are shown, how they are, and the way to add, change and remove them. */
export function CalendarsMenu() {
  const [open, setOpen] = useState(false)
  // Three cases: undefined is no dialog, an object without a calendar adds one, and an object with
  // a calendar edits it. The wrapping object is what tells the first two apart.
  const [dialog, setDialog] = useState<{ readonly calendar: Calendar | undefined }>()
  // Goes through the listed calendars, so an error left in `status` for one that is gone doesn't
  // light the dot. Before the list is loaded there is nothing to report.
  const failed = useCalendars(({ calendars, status }) => calendars?.some(({ id }) => status.get(id)?.error))
  return (
    <>
      <PopoverRoot
        open={open}
        onOpenChange={(opens) => {
          setOpen(opens)
          // Asked at each opening, without waiting: the list shows the last known state until the
          // answer is in the store.
          if (opens) void refreshSyncStatus()
        }}
      >
        <PopoverTrigger title={failed ? 'A calendar couldn’t update' : undefined} className={pillTinted}>
          {failed && <span aria-hidden className="size-1.5 rounded-full bg-danger" />}
          Calendars
          <ChevronDown aria-hidden size={14} className="text-muted" />
        </PopoverTrigger>
        <PopoverContent
          aria-label="Calendars"
          align="end"
          sideOffset={8}
          collisionPadding={12}
          onCloseAutoFocus={(event) => dialog && event.preventDefault()}
          className="max-h-(--radix-popover-content-available-height) w-[330px] max-w-[calc(100vw-24px)]"
        >
          <CalendarList
            onClose={() => setOpen(false)}
            onEdit={(calendar) => {
              // Both are set in one go, so when the popover closes, `dialog` is already there and
              // its close handler keeps the focus from returning to the trigger, away from the
              // dialog.
              setOpen(false)
              setDialog({ calendar })
            }}
          />
        </PopoverContent>
      </PopoverRoot>
      {dialog && <CalendarDialog calendar={dialog.calendar} onClose={() => setDialog(undefined)} />}
    </>
  )
}

interface CalendarListProps {
  /** Without a calendar, one is added. */
  readonly onEdit: (calendar?: Calendar) => void
  /**
   * Called before a removal is confirmed, so that the popover doesn't lie over the question.
   */
  readonly onClose: () => void
}

function CalendarList({ onEdit, onClose }: CalendarListProps) {
  const { calendars, status, sync } = useCalendars()
  const hiddenIds = useHiddenIds()
  // Undefined until the cache has been read; the rows appear anyway, with a detail made without
  // their feed.
  const feeds = useSharedQuery(cachedFeeds)
  const now = useNow()
  const hasService = useApp(({ hasAiService }) => hasAiService)
  // Without the service there is no line about syncing at all, whatever `sync` holds.
  const syncLine = hasService ? calendarSyncLine(sync, now) : undefined
  return (
    <>
      <h2 className="px-2 pt-1.5 pb-1 font-semibold text-muted text-xs">Show on the calendar</h2>
      <CalendarRow
        name="Schedules"
        color="blue"
        detail={{ text: 'Your schedules with a due date' }}
        {...toggle(TODOS_CALENDAR, !hiddenIds.includes(TODOS_CALENDAR))}
      />
      {calendars?.map((calendar) => (
        <CalendarRow
          key={calendar.id}
          name={calendar.name}
          color={calendar.color}
          detail={calendarDetail(calendar, status.get(calendar.id), feeds?.get(calendar.id), now)}
          {...toggle(calendar.id, !isCalendarHidden(calendar, hiddenIds))}
        >
          <CalendarOptions calendar={calendar} onEdit={() => onEdit(calendar)} onAsk={onClose} />
        </CalendarRow>
      ))}
      <div className={menuSeparator} />
      <button
        type="button"
        onClick={() => onEdit()}
        className={`flex h-8 w-full items-center gap-2.5 rounded-[9px] px-2 font-medium text-accent-ink text-sm hover:bg-fill ${INNER_FOCUS_RING}`}
      >
        <Plus aria-hidden size={16} />
        Add calendar…
      </button>
      {syncLine && (
        <p role="status" className={`px-2 pt-1 pb-1.5 text-xs ${syncLine.error ? 'text-danger' : 'text-muted'}`}>
          {syncLine.text}
        </p>
      )}
    </>
  )
}

/**
 * Builds the two props that make a row a switch, the same for the schedules, which are no
 * subscribed calendar, and the others.
 */
function toggle(calendarId: string, shown: boolean) {
  const onToggle = () => {
    // `shown` is passed as the new `hidden`, which is the flip itself: a calendar shown now (true)
    // gets hidden = true, a hidden one (false) gets hidden = false.
    setCalendarHidden(calendarId, shown).catch((error: unknown) =>
      toastError(error, 'Could not save the calendar setting.')
    )
  }
  return { shown, onToggle }
}
