import { z } from 'zod'
import { IPC } from '../../bridge/channels.ts'
import { MAX_CALENDAR_URL_LENGTH } from '../../shared/calendar/calendar-url.ts'
import { CALENDAR_COLORS } from '../../shared/calendar/subscriptions.ts'
import { NO_ARGUMENTS, oneArgument } from '../requests/arguments.ts'
import { GENERIC_ERROR } from '../requests/describe-error.ts'
import { requestDoor } from '../requests/request-door.ts'
import type { TrustedIpc } from '../shell/trusted-ipc.ts'
import type { CalendarService } from './calendar-service.ts'
import { loggableError } from './loggable-error.ts'
import { calendarIdSchema } from './stored-calendars.ts'

// Both leave room, so that the rules for addresses and names can answer in their own words.
const urlSchema = z.string().max(MAX_CALENDAR_URL_LENGTH + 100)
const choices = { name: z.string().max(500).exactOptional(), color: z.enum(CALENDAR_COLORS).exactOptional() }

const subscribeSchema = z.strictObject({ url: urlSchema, ...choices })
const updateSchema = z.strictObject({
  id: calendarIdSchema,
  url: urlSchema.exactOptional(),
  hidden: z.boolean().exactOptional(),
  ...choices
})

const register = requestDoor({
  tag: 'calendars',
  unexpected: () => GENERIC_ERROR,
  refusal: () => 'This calendar request was not valid.',
  loggable: loggableError
})

export function registerCalendarIpc(ipc: TrustedIpc, calendars: CalendarService): void {
  register(ipc, IPC.calendarsList, NO_ARGUMENTS, () => calendars.list())
  register(ipc, IPC.calendarsSubscribe, oneArgument(subscribeSchema), ([input]) => calendars.subscribe(input))
  register(ipc, IPC.calendarsUpdate, oneArgument(updateSchema), ([input]) => calendars.update(input))
  register(ipc, IPC.calendarsUnsubscribe, oneArgument(calendarIdSchema), ([id]) => calendars.unsubscribe(id))
  register(ipc, IPC.calendarsFetch, oneArgument(calendarIdSchema), ([id]) => calendars.fetch(id))
  register(ipc, IPC.calendarsSync, NO_ARGUMENTS, () => calendars.sync.run())
  register(ipc, IPC.calendarsSyncStatus, NO_ARGUMENTS, () => calendars.sync.status())
}
