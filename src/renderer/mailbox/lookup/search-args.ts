import { z } from 'zod'
import { DEFAULT_SEARCH_LIMIT, MAX_SEARCH_LIMIT } from '../../../shared/assistant-tools.ts'
import {
  flagArgument,
  invalidArguments,
  MAX_DAY_CHARS,
  MAX_SEARCH_TEXT_CHARS,
  textArgument
} from '../../../shared/tool-arguments.ts'
import { type MailSearch, termsOf } from './search-mail.ts'

// Zod would try whether it may compile its checks, which the page's security policy forbids and the browser reports.
z.config({ jitless: true })

const MAX_TERMS = 8

const text = textArgument(MAX_SEARCH_TEXT_CHARS)
const wholeNumber = z.union([z.number(), z.string().trim().min(1).transform(Number)]).pipe(z.number().int())

const day = z
  .string()
  .max(MAX_DAY_CHARS)
  .transform((value, context) => {
    const time = parseDay(value)
    if (time !== undefined) return time
    context.addIssue({ code: 'custom', message: `"${value}" is not a date like 2026-09-01` })
    return z.NEVER
  })

const SearchArgsSchema = z.object({
  query: text.optional(),
  from: text.optional(),
  after: day.optional(),
  before: day.optional(),
  unread: flagArgument.optional(),
  starred: flagArgument.optional(),
  has_attachment: flagArgument.optional(),
  limit: wholeNumber.optional()
})

/** Reads the arguments of a search, or says what is wrong with them in words for the model that wrote them. */
export function parseSearchArgs(args: unknown): { readonly search: MailSearch } | { readonly error: string } {
  const result = SearchArgsSchema.safeParse(args)
  if (!result.success) return { error: invalidArguments('search_mail', result.error) }
  const { query = '', from, after, before, unread, starred, has_attachment, limit } = result.data
  const sender = from?.trim().toLowerCase()
  return {
    search: {
      terms: termsOf(query).slice(0, MAX_TERMS),
      ...(sender && { from: sender }),
      ...(after !== undefined && { after }),
      ...(before !== undefined && { before }),
      ...(unread && { unread }),
      ...(starred && { starred }),
      ...(has_attachment && { hasAttachment: has_attachment }),
      limit: Math.min(MAX_SEARCH_LIMIT, Math.max(1, limit ?? DEFAULT_SEARCH_LIMIT))
    }
  }
}

/** Local midnight at the start of a day written as "2026-09-01". */
export function parseDay(value: string): number | undefined {
  const [, year, month, date] = value.trim().match(/^(\d{4})-(\d{2})-(\d{2})$/) ?? []
  if (!year || !month || !date) return undefined
  const time = new Date(Number(year), Number(month) - 1, Number(date))
  // The years 0 to 99 mean the last century to this constructor.
  time.setFullYear(Number(year))
  return time.getMonth() === Number(month) - 1 && time.getDate() === Number(date) ? time.getTime() : undefined
}
