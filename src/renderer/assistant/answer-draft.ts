import { BOLD_WORDS } from '../../shared/text.ts'
import { isRef, stripCitations } from './citations.ts'

/** A mail that the model wrote. The address fields are as it wrote them; what is absent is empty. */
export interface AnswerDraft {
  readonly to: string
  readonly cc: string
  readonly bcc: string
  readonly subject: string
  readonly body: string
  readonly replyRef?: string
}

export interface Header {
  readonly field: Exclude<keyof AnswerDraft, 'body'>
  readonly value: string
}

const HEADER_NAMES: readonly (readonly [Header['field'], ...string[]])[] = [
  ['to', 'to', '收件人'],
  ['cc', 'cc', '抄送'],
  ['bcc', 'bcc', '密送'],
  ['subject', 'subject', '主题', '主旨'],
  ['replyRef', 'in reply to', 'reply to ref', 'replying to']
]

/** Reads what stands between the tags of a draft. */
export function parseDraft(content: string): AnswerDraft {
  const all = withoutFences(linesOf(content))
  const lines = all.slice(Math.max(0, all.findIndex(hasText)))
  const headers = leadingHeaders(lines)
  const last = (wanted: Header['field']) => headers.findLast(({ field }) => field === wanted)?.value ?? ''
  const replyRef = last('replyRef')
    .replace(/^\[|\]$/g, '')
    .trim()
  return {
    to: last('to'),
    cc: last('cc'),
    bcc: last('bcc'),
    subject: last('subject'),
    body: letterText(lines.slice(headers.length).join('\n')),
    ...(isRef(replyRef) && { replyRef })
  }
}

/** As its readers are to see it: models mark up letters, too. */
export function letterText(body: string): string {
  return stripCitations(body).replace(BOLD_WORDS, '$1')
}

/** The header lines up to the first line that is none. */
export function leadingHeaders(lines: readonly string[]): readonly Header[] {
  const headers: Header[] = []
  for (const line of lines) {
    const header = headerOf(line)
    if (!header) break
    headers.push(header)
  }
  return headers
}

/** For the clipboard. */
export function draftText({ to, cc, bcc, subject, body }: AnswerDraft): string {
  const headers = Object.entries({ To: to, Cc: cc, Bcc: bcc, Subject: subject })
    .filter(([, value]) => value !== '')
    .map(([name, value]) => `${name}: ${value}`)
  return [headers.join('\n'), body].filter(hasText).join('\n\n')
}

export function linesOf(text: string): readonly string[] {
  return text.split(/\r\n?|\n/)
}

/** Models wrap drafts in code fences, whatever they are told. */
export function withoutFences(lines: readonly string[]): readonly string[] {
  return lines.filter((line) => !/^```[a-z]*$/i.test(line.trim()))
}

export function hasText(text: string): boolean {
  return text.trim() !== ''
}

function headerOf(line: string): Header | undefined {
  const colon = line.search(/[:：]/)
  const written = withoutBoldMarks(line.slice(0, Math.max(0, colon)))
  // "- To: Ann" is an item of a list.
  if (!/^\p{L}/u.test(written)) return undefined
  const name = written
    .toLowerCase()
    .replace(/[\s_-]+/g, ' ')
    .trim()
  const field = HEADER_NAMES.find(([, ...names]) => names.includes(name))?.[0]
  return field && { field, value: withoutBoldMarks(line.slice(colon + 1)) }
}

function withoutBoldMarks(text: string): string {
  return /[^\s*](?:.*[^\s*])?/s.exec(text)?.[0] ?? ''
}
