/*
 * Puts a calendar's refresh, edit and removal behind a button with a menu. Editing is left to the
 * parent. Removal runs here: `onAsk` lets the parent clear the way, the user is asked, and a yes
 * unsubscribes.
 */
import { Ellipsis, Pencil, RotateCw, Trash2 } from 'lucide-react'
import type { Calendar } from '../../../shared/calendar/subscriptions.ts'
import { confirmAction } from '../../kit/confirm.tsx'
import { IconButton } from '../../kit/icon-button.tsx'
import { MenuContent, MenuItem, MenuRoot, MenuSeparator, MenuTrigger } from '../../kit/menu.tsx'
import { toastError } from '../../state/toast-error.ts'
import { unsubscribeCalendar } from './calendar-actions.ts'
import { useCalendars } from './calendars-store.ts'
import { syncsAcrossDevices } from './detail-lines.ts'
import { refreshCalendar } from './refresh-feeds.ts'

interface CalendarOptionsProps {
  readonly calendar: Calendar
  readonly onEdit: () => void
  /** A question is about to be asked, which nothing should lie over. */
  readonly onAsk: () => void
}

export function CalendarOptions({ calendar, onEdit, onAsk }: CalendarOptionsProps) {
  // Narrowed to a boolean, so progress of other calendars doesn't render this menu again. A
  // calendar without a status counts as not refreshing.
  const refreshing = useCalendars(({ status }) => status.get(calendar.id)?.refreshing === true)
  const remove = () => {
    // Before the question is opened, since the parent closes its popover on this.
    onAsk()
    // Catches a failure of the question as well as of the removal. A no isn't one: the promise
    // just resolves and no toast appears.
    removeCalendar(calendar).catch((error: unknown) => toastError(error, 'Could not remove the calendar.'))
  }
  return (
    <MenuRoot>
      <MenuTrigger>
        <IconButton label={`Options for ${calendar.name}`} size="sm">
          <Ellipsis size={17} />
        </IconButton>
      </MenuTrigger>
      <MenuContent>
        <MenuItem
          icon={<RotateCw size={16} />}
          disabled={refreshing}
          onSelect={() => void refreshCalendar(calendar.id)}
        >
          Refresh
        </MenuItem>
        <MenuItem icon={<Pencil size={16} />} onSelect={onEdit}>
          Edit…
        </MenuItem>
        <MenuSeparator />
        <MenuItem danger icon={<Trash2 size={16} />} onSelect={remove}>
          Remove…
        </MenuItem>
      </MenuContent>
    </MenuRoot>
  )
}

async function removeCalendar({ id, name }: Calendar): Promise<void> {
  // Worked out when asked, from the sync state of that moment, so the question names the other
  // devices just where the removal reaches them.
  const where = syncsAcrossDevices(useCalendars.getState().sync) ? 'here and on your other devices' : 'here'
  const effect = `Its events leave your calendar ${where}. The calendar itself isn’t changed.`
  if (await confirmAction(`Remove “${name}” from Pelliwick?`, 'Remove', effect)) await unsubscribeCalendar(id)
}
