/*
 * Shows one occurrence in full: its calendar, title, time, place, meeting button and description,
 * leaving out the optional parts that are empty. The time comes as one string from
 * `occurrenceWhen` and is taken apart again so that it can wrap well. The meeting button hands its
 * link to the bridge, and a failure there ends in a toast.
 */
import { Clock, MapPin, Video } from 'lucide-react'
import { INNER_FOCUS_RING, pillPrimary } from '../../kit/styles.ts'
import { getBridge } from '../../state/bridge.ts'
import { toastError } from '../../state/toast-error.ts'
import type { CalendarOccurrence } from '../occurrences.ts'
import { tintStyle } from '../tints.ts'
import { occurrenceWhen } from './occurrence-when.ts'

const factClass = 'flex gap-2 text-ink-secondary text-sm'
const factIconClass = 'mt-0.5 shrink-0 text-muted'

export function EventDetails({ occurrence }: { readonly occurrence: CalendarOccurrence }) {
  const { calendar } = occurrence
  // A location that merely repeats the meeting link is not shown, since the button already stands
  // for it.
  const { title, location, meetingUrl, description } = occurrence.event
  return (
    <div className="wrap-anywhere flex select-text flex-col gap-2 p-2.5">
      <p style={tintStyle(calendar.color)} className="flex items-center gap-2 text-muted text-xs">
        <span aria-hidden className="size-2 shrink-0 rounded-full bg-tint" />
        <span title={calendar.name} className="truncate">
          {calendar.name}
        </span>
      </p>
      <h2 className="font-semibold text-base leading-snug">{title}</h2>
      <p className={factClass}>
        <Clock aria-hidden size={15} className={factIconClass} />
        <When occurrence={occurrence} />
      </p>
      {location && location !== meetingUrl && (
        <p className={factClass}>
          <MapPin aria-hidden size={15} className={factIconClass} />
          {location}
        </p>
      )}
      {meetingUrl && (
        <button type="button" onClick={() => joinMeeting(meetingUrl)} className={`mt-1 self-start ${pillPrimary}`}>
          <Video aria-hidden size={16} />
          Join meeting
        </button>
      )}
      {description && (
        <p
          // biome-ignore lint/a11y/noNoninteractiveTabindex: it scrolls, also by keyboard.
          tabIndex={0}
          className={`mt-1 max-h-[180px] overflow-y-auto whitespace-pre-line border-line border-t-[0.5px] pt-2.5 text-ink-secondary text-sm ${INNER_FOCUS_RING}`}
        >
          {description}
        </p>
      )}
    </div>
  )
}

/** Where the line is too short, the hours go to the next one together. */
function When({ occurrence }: { readonly occurrence: CalendarOccurrence }) {
  // Depends on the separator that `occurrenceWhen` writes. "Friday, August 21 · All day" splits
  // into the date and "All day". A timed event over several days has no separator, so `hours` is
  // undefined and the whole text stays in `days`, free to wrap.
  const [days, hours] = occurrenceWhen(occurrence).split(' · ')
  return (
    <span>
      {days}
      {hours && ' · '}
      <span className="whitespace-nowrap">{hours}</span>
    </span>
  )
}

function joinMeeting(url: string): void {
  // The click handler doesn't wait for the result, so a rejection has to be caught here or it
  // would go unhandled.
  getBridge()
    .system.openExternal(url)
    .catch((error: unknown) => toastError(error, 'Could not open the meeting link.'))
}
