import { cutText, withoutDirectionOverrides } from '../text.ts'

/** One property of a calendar, such as `DTSTART;TZID=Europe/Berlin:20250301T090000`. */
export interface ContentLine {
  /** In upper case, as are the names of the parameters. */
  readonly name: string
  readonly params: ReadonlyMap<string, string>
  readonly value: string
}

export const MAX_LINE_CHARS = 8192

/** The title of an event without one. */
export const UNTITLED = 'Untitled event'

const NO_PARAMETERS: ReadonlyMap<string, string> = new Map()

/**
 * The calendar's logical lines: those that were broken to fit are joined again. An empty line stands in for
 * each piece of one that is too long, so that no stretch of a hostile text keeps the reader waiting.
 */
export function* unfold(text: string): Generator<string, void> {
  const lineBreak = /\r\n?|\n/g
  let line = ''
  for (let start = 0; start <= text.length; ) {
    lineBreak.lastIndex = start
    const found = lineBreak.exec(text)
    if (line.length <= MAX_LINE_CHARS) line += text.slice(start, found?.index)
    start = found ? lineBreak.lastIndex : text.length + 1
    const continues = text[start] === ' ' || text[start] === '\t'
    if (line.length > MAX_LINE_CHARS || line === '') yield ''
    else if (!continues) yield line
    if (continues) start++
    else line = ''
  }
}

/** The pieces between separators; one that stands inside double quotes separates nothing. */
export function splitOutsideQuotes(text: string, separator: string): string[] {
  const pieces: string[] = []
  for (let start = 0; start <= text.length; ) {
    const end = pieceEnd(text, separator, start)
    pieces.push(text.slice(start, end))
    start = end + 1
  }
  return pieces
}

export function parseContentLine(text: string): ContentLine | undefined {
  const line = withoutDirectionOverrides(text)
  const colon = pieceEnd(line, ':', 0)
  if (colon === 0 || colon === line.length) return undefined
  const [name = '', ...pieces] = splitOutsideQuotes(line.slice(0, colon), ';')
  const parameters = pieces.filter((text) => text.includes('=')).map(parseParameter)
  return {
    name: name.trim().toUpperCase(),
    params: parameters.length === 0 ? NO_PARAMETERS : new Map(parameters),
    value: line.slice(colon + 1)
  }
}

/** The text of a property on one line, cut to its limit. */
export function oneLineText(line: ContentLine | undefined, limit: number): string {
  return cutText(
    unescapeText(line?.value ?? '')
      .replace(/\s+/g, ' ')
      .trim(),
    limit
  )
}

function pieceEnd(text: string, separator: string, start: number): number {
  let quoted = false
  for (let index = start; index < text.length; index++) {
    const character = text[index]
    if (character === '"') quoted = !quoted
    else if (character === separator && !quoted) return index
  }
  return text.length
}

function parseParameter(text: string): [name: string, value: string] {
  const equals = text.indexOf('=')
  const value = text.slice(equals + 1).replaceAll('"', '')
  return [text.slice(0, equals).trim().toUpperCase(), value.trim()]
}

export function unescapeText(value: string): string {
  return value.replace(/\\([\\;,nN])/g, (_, character: string) => (/n/i.test(character) ? '\n' : character))
}
