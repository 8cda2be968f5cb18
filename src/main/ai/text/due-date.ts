import { isExists } from 'date-fns/isExists'

/** A day without a time means its close of business. */
const DEFAULT_DUE_TIME = '17:00'

const DUE_DATE =
  /^(\d{4})-(\d\d)-(\d\d)(?:[T ]((?:[01]\d|2[0-3]):[0-5]\d)(?:(:[0-5]\d)(?:\.\d+)?)?([Zz]|[+-]\d\d:?\d\d)?)?$/

/** A time as a model writes it, local unless it names a zone. Null for what is no time. */
export function parseDueDate(value: string | null): number | null {
  const match = DUE_DATE.exec(value?.trim() ?? '')
  if (!match) return null
  const [, year, month, day, time = DEFAULT_DUE_TIME, seconds = '', zone = ''] = match
  // `Date` would make March of the 30th of February.
  if (!isExists(Number(year), Number(month) - 1, Number(day))) return null
  const parsed = Date.parse(`${year}-${month}-${day}T${time}${seconds}${zone.toUpperCase()}`)
  return Number.isNaN(parsed) ? null : parsed
}
