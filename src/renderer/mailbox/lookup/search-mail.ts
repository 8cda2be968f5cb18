import { isVisibleAttachment } from '../../kit/visible-attachments.ts'
import type { MessageRow } from '../../store/message-row.ts'
import { plainLetters } from './plain-letters.ts'

export interface MailSearch {
  /** In lower case, each once. */
  readonly terms: readonly string[]
  /** As it was asked for: an address, a name, or both. */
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

type Test = (row: MessageRow) => boolean
const any: Test = () => true

/**
 * Looks through the candidates among these rows: by words found, then the newest. A candidate is told last, as that
 * may take longer than to look for the words.
 */
export function searchMail(rows: readonly MessageRow[], search: MailSearch, isCandidate = any): MailSearchResult {
  const { terms, limit } = search
  if (terms.length === 0) {
    const found = filtered(rows, search).filter((row) => isCandidate(row) && isMarked(row, search))
    return answer(found.toSorted(newestFirst), limit, false)
  }

  const found = countTerms(rows, search, isCandidate)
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

/** The candidates in which the search would find one of its words. */
export function withAnyTerm(rows: readonly MessageRow[], search: MailSearch, isCandidate: Test): readonly MessageRow[] {
  return countTerms(rows, search, isCandidate).map(({ row }) => row)
}

/**
 * What stands around a word: quotation marks, a question mark, the "#" of a number, the stroke that Arabic takes for a
 * dash. "C#" and "@mail.test" keep theirs.
 */
const AROUND_WORD = /^[[\p{P}\p{S}\u0640]--[@\p{So}]]+|[[\p{P}\p{S}\u0640]--[+#\p{So}]]+$/gv

export function termsOf(query: string): readonly string[] {
  const words = new Set(query.toLowerCase().split(/\s+/))
  const bare = new Set([...words].map((word) => word.replace(AROUND_WORD, '')))
  for (const each of [words, bare]) each.delete('')
  return [...(bare.size > 0 ? bare : words)]
}

function answer(rows: readonly MessageRow[], limit: number, partial: boolean): MailSearchResult {
  return { total: rows.length, matches: rows.slice(0, limit), partial }
}

function newestFirst(a: MessageRow, b: MessageRow): number {
  return b.date - a.date
}

/** Unlike all the rest, the copies of a message may differ in this. */
function isMarked({ flags }: MessageRow, { unread, starred }: MailSearch): boolean {
  return !(unread && flags.seen) && !(starred && !flags.flagged)
}

function filtered(rows: readonly MessageRow[], search: MailSearch): readonly MessageRow[] {
  const { after, before, hasAttachment, from = '' } = search
  const sender = termsOf(/<([^<>]+)>/.exec(from)?.[1] ?? from).map(plainLetters)
  return rows.filter((row) => {
    if (after !== undefined && row.date < after) return false
    if (before !== undefined && row.date >= before) return false
    if (hasAttachment && !row.attachments.some(isVisibleAttachment)) return false
    if (sender.length === 0) return true
    const person = plainLetters(personText(row.from))
    return sender.every((word) => person.includes(word))
  })
}

/** The rows that have any of the words, each with how many. */
function countTerms(
  rows: readonly MessageRow[],
  search: MailSearch,
  isCandidate: Test
): readonly { readonly row: MessageRow; readonly hits: number }[] {
  const terms = search.terms.map((term) => termVariants(plainLetters(term)))
  return filtered(rows, search)
    .map((row) => {
      const text = searchedText(row)
      return { row, hits: terms.filter((variants) => variants.some((variant) => text.includes(variant))).length }
    })
    .filter(({ row, hits }) => hits > 0 && isCandidate(row) && isMarked(row, search))
}

function searchedText({ subject, snippet, from, to, cc, attachments }: MessageRow): string {
  const files = attachments.filter(isVisibleAttachment).map(({ filename }) => filename)
  return plainLetters([subject, snippet, ...[from, ...to, ...cc].map(personText), ...files].join('\n'))
}

function personText({ name = '', email }: MessageRow['from']): string {
  return `${name} ${email}`
}

/** A plural also finds the singular. */
function termVariants(term: string): readonly string[] {
  if (term.length <= 3 || !term.endsWith('s') || term.endsWith('ss')) return [term]
  return [term, term.endsWith('ies') ? `${term.slice(0, -3)}y` : term.slice(0, -1)]
}
