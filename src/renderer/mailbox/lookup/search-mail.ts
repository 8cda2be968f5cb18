import { fold } from '../../kit/fold.ts'
import type { MessageRow } from '../../store/message-row.ts'

export interface MailSearch {
  /** In lower case, each once. */
  readonly terms: readonly string[]
  readonly from?: string
  readonly after?: number
  readonly before?: number
  readonly unread?: true
  readonly starred?: true
  readonly hasAttachment?: true
  readonly limit: number
}

export interface MailSearchResult {
  readonly total: number
  /** The best first, as many as the search asked for. */
  readonly matches: readonly MessageRow[]
  /** No mail had every word; these have some. */
  readonly partial: boolean
}

/** Looks through rows that are already chosen: by words found, then the newest. */
export function searchMail(rows: readonly MessageRow[], search: MailSearch): MailSearchResult {
  const { terms, limit } = search
  const passing = rows.filter((row) => passesFilters(row, search))
  if (terms.length === 0) return answer(passing.toSorted(newestFirst), limit, false)

  const found = passing.map((row) => ({ row, hits: countTerms(row, terms) })).filter(({ hits }) => hits > 0)
  const complete = found.filter(({ hits }) => hits === terms.length)
  const partial = complete.length === 0 && terms.length > 1
  const pool = (partial ? found : complete).toSorted((a, b) => b.hits - a.hits || newestFirst(a.row, b.row))
  const matches = pool.map(({ row }) => row)
  return answer(matches, limit, partial && matches.length > 0)
}

/** The result of searching the rows of both. Mail with some of the words counts only while none has them all. */
export function joinResults(a: MailSearchResult, b: MailSearchResult, search: MailSearch): MailSearchResult {
  const { matches, partial } = searchMail([...a.matches, ...b.matches], search)
  const count = (result: MailSearchResult) => (result.partial === partial ? result.total : 0)
  return { total: count(a) + count(b), matches, partial }
}

/** Whether the search would find one of its words in this row. */
export function hasAnyTerm(row: MessageRow, search: MailSearch): boolean {
  return passesFilters(row, search) && countTerms(row, search.terms) > 0
}

export function termsOf(query: string): readonly string[] {
  return [...new Set(query.toLowerCase().split(/\s+/))].filter((word) => word !== '')
}

function answer(rows: readonly MessageRow[], limit: number, partial: boolean): MailSearchResult {
  return { total: rows.length, matches: rows.slice(0, limit), partial }
}

function newestFirst(a: MessageRow, b: MessageRow): number {
  return b.date - a.date
}

function passesFilters(row: MessageRow, { after, before, unread, starred, hasAttachment, from }: MailSearch): boolean {
  if (after !== undefined && row.date < after) return false
  if (before !== undefined && row.date >= before) return false
  if (unread && row.flags.seen) return false
  if (starred && !row.flags.flagged) return false
  if (hasAttachment && row.attachments.every(({ inline }) => inline)) return false
  return from === undefined || fold(personText(row.from)).includes(fold(from))
}

function countTerms(row: MessageRow, terms: readonly string[]): number {
  if (terms.length === 0) return 0
  const text = searchedText(row)
  return terms.filter((term) => termVariants(fold(term)).some((variant) => text.includes(variant))).length
}

function searchedText({ subject, snippet, from, to, cc, attachments }: MessageRow): string {
  const files = attachments.filter(({ inline }) => !inline).map(({ filename }) => filename)
  return fold([subject, snippet, ...[from, ...to, ...cc].map(personText), ...files].join('\n'))
}

function personText({ name = '', email }: MessageRow['from']): string {
  return `${name} ${email}`
}

/** A plural also finds the singular. */
function termVariants(term: string): readonly string[] {
  if (term.length <= 3 || !term.endsWith('s') || term.endsWith('ss')) return [term]
  return [term, term.endsWith('ies') ? `${term.slice(0, -3)}y` : term.slice(0, -1)]
}
