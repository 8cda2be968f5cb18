import { z } from 'zod'
import type { MailSearch } from './search-mail.ts'

const MAX_TERMS = 8
const DEFAULT_SEARCH_LIMIT = 8
const MAX_SEARCH_LIMIT = 20
const MAX_TEXT_CHARS = 200
const MAX_DAY_CHARS = 40

// An AI model writes these: it may give numbers as text and text as numbers, but nothing else is let through.
const text = z.union([z.string(), z.number().transform(String)]).pipe(z.string().max(MAX_TEXT_CHARS))
const flag = z.union([z.boolean(), z.enum(['true', 'false']).transform((value) => value === 'true')])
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
  unread: flag.optional(),
  starred: flag.optional(),
  has_attachment: flag.optional(),
  limit: wholeNumber.optional()
})

/** Reads the arguments of a search, or says what is wrong with them in words for the model that wrote them. */
export function parseSearchArgs(args: unknown): { readonly search: MailSearch } | { readonly error: string } {
  const result = SearchArgsSchema.safeParse(args)
  if (!result.success) {
    const issue = result.error.issues[0]
    const place = issue?.path.length ? ` (${issue.path.join('.')})` : ''
    return { error: `Invalid search_mail arguments${place}: ${issue?.message || 'malformed'}.` }
  }
  const { query = '', from, after, before, unread, starred, has_attachment, limit } = result.data
  const words = query
    .toLowerCase()
    .split(/\s+/)
    .filter((word) => word !== '')
  const sender = from?.trim().toLowerCase()
  return {
    search: {
      terms: [...new Set(words)].slice(0, MAX_TERMS),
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
