/*
 * Shows one form for both adding a calendar and editing one, depending on whether `calendar` is
 * given. The fields live in local state until the form is sent; then the address is checked, the
 * matching action is awaited, and the dialog asks to be closed. A failure at either step keeps it
 * open with the typed values and a message, ready for another try.
 */
import { type FormEvent, useEffect, useId, useRef, useState } from 'react'
import {
  checkedUrl,
  GOOGLE_SECRET_ADDRESS_HINT,
  MAX_CALENDAR_URL_LENGTH
} from '../../../shared/calendar/calendar-url.ts'
import {
  CALENDAR_COLORS,
  type Calendar,
  type CalendarColor,
  MAX_CALENDAR_NAME_LENGTH,
  nextCalendarColor
} from '../../../shared/calendar/subscriptions.ts'
import { ColorSwatches } from '../../kit/color-swatches.tsx'
import { Dialog } from '../../kit/dialog.tsx'
import { ErrorNote } from '../../kit/error-note.tsx'
import { SettingsField } from '../../kit/settings-widgets.tsx'
import { fieldClass, primaryButton, secondaryButton } from '../../kit/styles.ts'
import { capitalized } from '../capitalized.ts'
import { subscribeCalendar, updateCalendar } from './calendar-actions.ts'
import { calendarErrorMessage, useCalendars } from './calendars-store.ts'
import { CALENDAR_REFRESH_MINUTES } from './refresh-feeds.ts'

const ADDING = {
  title: 'Add calendar',
  address: 'Calendar address',
  placeholder: 'https://… or webcal://…',
  submit: 'Add calendar',
  busy: 'Adding…'
}

/**
 * Typed after `ADDING`, so a text added to one must be added to the other.
 */
const EDITING: typeof ADDING = {
  title: 'Edit calendar',
  address: 'New address',
  placeholder: 'Leave empty to keep the current address',
  submit: 'Save changes',
  busy: 'Saving…'
}

interface CalendarDialogProps {
  /** The one to edit; without it, one is added. */
  readonly calendar: Calendar | undefined
  /**
   * Has to unmount the dialog: after a success `saving` stays true, and the form would remain
   * disabled.
   */
  readonly onClose: () => void
}

export function CalendarDialog({ calendar, onClose }: CalendarDialogProps) {
  // Empty also for a calendar that has one: the page never learns an address.
  const [url, setUrl] = useState('')
  // `calendar` is read at mount for the first values, so another calendar needs a freshly mounted
  // dialog.
  const [name, setName] = useState(calendar?.name ?? '')
  // As a function, so that the free color is looked up once and not at every render.
  const [color, setColor] = useState(() => calendar?.color ?? unusedColor())
  const [error, setError] = useState<string | null>(null)
  const [saving, setSaving] = useState(false)
  const address = useRef<HTMLInputElement>(null)
  const hintId = useId()
  const texts = calendar ? EDITING : ADDING
  // Spaces alone count as empty: when editing they keep the address, when adding they leave the
  // submit button disabled.
  const hasUrl = url.trim() !== ''

  // Disabling the fields has cost them the focus, and the address is what the user will try again with.
  useEffect(() => {
    // An effect, since a disabled input can't take the focus: by now the render that enables the
    // fields again is in the page. Clearing the error before each attempt at saving makes the same
    // message, coming twice, run this twice.
    if (error) address.current?.focus()
  }, [error])

  const submit = async (event: FormEvent) => {
    event.preventDefault()
    // Disabled fields show the state after the next render; this also stops a submit that arrives
    // while a save is running.
    if (saving) return
    try {
      // Called for what it throws, which the catch below turns into the message; nothing has been
      // sent by then. An edit with an empty address skips it, as there is nothing to check.
      if (hasUrl || !calendar) checkedUrl(url)
      setError(null)
      setSaving(true)
      // With an empty address the spread adds nothing, so the update has no `url` key at all
      // rather than an empty one. The name is sent as typed, even when empty.
      if (calendar) await updateCalendar({ id: calendar.id, name, color, ...(hasUrl && { url }) })
      else await subscribeCalendar({ url, name, color })
      // Comes after the await, so a failed save never closes the dialog and loses the input.
      onClose()
    } catch (failure) {
      // Set together with `saving`, so the render that shows the message also enables the fields
      // the focus goes to.
      setError(calendarErrorMessage(failure))
      setSaving(false)
    }
  }

  return (
    <Dialog
      open
      busy={saving}
      onOpenChange={onClose}
      title={texts.title}
      description={
        calendar
          ? `${calendar.name} · ${calendar.host}`
          : 'Subscribe to a calendar by its address, such as one from Google Calendar.'
      }
    >
      <form onSubmit={(event) => void submit(event)} className="flex min-h-0 flex-col">
        <div className="overflow-y-auto px-7">
          <fieldset disabled={saving} className="flex flex-col gap-4">
            <SettingsField label={texts.address}>
              <input
                ref={address}
                aria-describedby={hintId}
                data-first-focus={calendar ? undefined : true}
                value={url}
                onChange={({ target }) => {
                  setUrl(target.value)
                  // A message about the old address shouldn't stand beside a new one. Typing in
                  // the name leaves it.
                  setError(null)
                }}
                placeholder={texts.placeholder}
                maxLength={MAX_CALENDAR_URL_LENGTH}
                autoComplete="off"
                autoCapitalize="off"
                spellCheck={false}
                className={fieldClass}
              />
            </SettingsField>
            <p id={hintId} className="-mt-2.5 text-muted text-xs">
              {GOOGLE_SECRET_ADDRESS_HINT} Other calendars work too: use an address that ends in .ics, or a webcal://
              link.
            </p>
            <SettingsField label="Name">
              <input
                value={name}
                onChange={({ target }) => setName(target.value)}
                placeholder={calendar?.name ?? 'Uses the calendar’s own name'}
                maxLength={MAX_CALENDAR_NAME_LENGTH}
                className={fieldClass}
              />
            </SettingsField>
            <div className="flex flex-col gap-1.5">
              <span aria-hidden className="font-medium">
                Color
              </span>
              <ColorSwatches colors={CALENDAR_COLORS} value={color} onChange={setColor} nameOf={capitalized} />
            </div>
            <p className="text-muted text-xs">
              Pelliwick keeps the address encrypted and only uses it to download the calendar. When you’re signed in to
              your Pelliwick account, your calendars sync to your other devices. Subscribed calendars are read-only here
              and update every {CALENDAR_REFRESH_MINUTES} minutes.
            </p>
          </fieldset>
        </div>
        <div className="flex flex-col gap-4 px-7 pt-4 pb-6">
          <ErrorNote error={error} />
          <div className="flex justify-end gap-2">
            <button type="button" disabled={saving} onClick={onClose} className={secondaryButton}>
              Cancel
            </button>
            <button type="submit" disabled={saving || (!calendar && !hasUrl)} className={primaryButton}>
              {saving ? texts.busy : texts.submit}
            </button>
          </div>
        </div>
      </form>
    </Dialog>
  )
}

/**
 * Reads the store once without subscribing, so the color doesn't jump when the list changes under
 * an open dialog. Before the list has loaded, it counts as no colors taken.
 */
function unusedColor(): CalendarColor {
  return nextCalendarColor(useCalendars.getState().calendars?.map(({ color }) => color) ?? [])
}
