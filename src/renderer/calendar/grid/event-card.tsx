import { useState } from 'react'
import { PopoverAnchor, PopoverContent, PopoverRoot } from '../../kit/popover.tsx'
import { clockTime } from '../calendar-days.ts'
import type { CalendarOccurrence } from '../occurrences.ts'
import { tintStyle } from '../tints.ts'
import { boxCard, boxTitle, chipCard } from './card-styles.ts'
import { EventDetails } from './event-details.tsx'
import { occurrenceWhen } from './occurrence-when.ts'

const ONE_LINE_MINUTES = 45
/** A shorter box has no room for the times under a title of two lines. */
const THREE_LINE_MINUTES = 55

interface CalendarEventCardProps {
  readonly occurrence: CalendarOccurrence
  /** It began on an earlier day. */
  readonly continued: boolean
  /** The length of its box among the hours; without one it is a chip. */
  readonly minutes: number | undefined
}

export function CalendarEventCard({ occurrence, continued, minutes }: CalendarEventCardProps) {
  // The popover exists only while it is open: a week may have hundreds of cards.
  const [opened, setOpened] = useState<{ readonly key: string; readonly card: HTMLElement }>()
  // The card has been given another occurrence.
  if (opened && opened.key !== occurrence.key) setOpened(undefined)
  const anchor = opened?.card
  const { event, calendar } = occurrence
  return (
    <>
      <button
        type="button"
        title={`${event.title} · ${occurrenceWhen(occurrence)}`}
        aria-haspopup="dialog"
        aria-expanded={opened !== undefined}
        onClick={({ currentTarget }) => setOpened(opened ? undefined : { key: occurrence.key, card: currentTarget })}
        style={tintStyle(calendar.color)}
        className={minutes === undefined ? chipCard : `${boxCard} flex-col`}
      >
        <CardText occurrence={occurrence} continued={continued} minutes={minutes} />
      </button>
      {anchor && (
        <PopoverRoot open onOpenChange={() => setOpened(undefined)}>
          <PopoverAnchor virtualRef={{ current: anchor }} />
          <PopoverContent
            aria-label={event.title}
            side="right"
            align="start"
            sideOffset={8}
            collisionPadding={12}
            onEscapeKeyDown={() => anchor.focus()}
            onInteractOutside={(outside) => anchor.contains(outside.target as Node) && outside.preventDefault()}
            className="max-h-(--radix-popover-content-available-height) w-88 max-w-[calc(100vw-24px)]"
          >
            <EventDetails occurrence={occurrence} />
          </PopoverContent>
        </PopoverRoot>
      )}
    </>
  )
}

function CardText({ occurrence: { event, start, end, allDayRow }, continued, minutes }: CalendarEventCardProps) {
  if (minutes === undefined) {
    return (
      <>
        {!allDayRow && !continued && <span className="shrink-0 tabular-nums">{clockTime(start)} </span>}
        <span className="truncate font-medium">{event.title}</span>
      </>
    )
  }
  if (minutes < ONE_LINE_MINUTES) {
    // A time that doesn't fit whole wraps into a second line, which is cut off.
    return (
      <span className="@max-[40px]:-mx-1 my-auto flex h-4 flex-wrap gap-x-1.5 overflow-hidden">
        <span className="truncate font-medium">{event.title} </span>
        <span className="@max-[40px]:hidden tabular-nums">{clockTime(start)}</span>
      </span>
    )
  }
  return (
    <>
      <span
        className={`${boxTitle} ${minutes < THREE_LINE_MINUTES ? 'line-clamp-1 @max-[40px]:line-clamp-2' : 'line-clamp-2 @max-[40px]:line-clamp-3'}`}
      >
        {event.title}
      </span>
      {/* An end that doesn't fit whole wraps into a second line, which is cut off. */}
      <span className="@max-[40px]:hidden h-4 shrink-0 overflow-hidden tabular-nums">
        {clockTime(start)} <span className="whitespace-nowrap">– {clockTime(end)}</span>
      </span>
    </>
  )
}
