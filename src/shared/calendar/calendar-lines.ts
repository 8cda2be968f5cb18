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

/** The calendar's logical lines: those that were broken to fit are joined again. */
export function unfold(text: string): string[] {
  const joined = text.replace(/\r\n?/g, '\n').replace(/\n[ \t]/g, '')
  return joined.split('\n').filter((line) => line.length <= MAX_LINE_CHARS && line.trim() !== '')
}

/** The pieces between separators; one that stands inside double quotes separates nothing. */
export function splitOutsideQuotes(text: string, separator: string): string[] {
  const pieces: string[] = []
  let start = 0
  let quoted = false
  for (let index = 0; index < text.length; index++) {
    const character = text[index]
    if (character === '"') quoted = !quoted
    else if (character === separator && !quoted) {
      pieces.push(text.slice(start, index))
      start = index + 1
    }
  }
  return [...pieces, text.slice(start)]
}

export function parseContentLine(line: string): ContentLine | undefined {
  const [head = ''] = splitOutsideQuotes(line, ':')
  if (head === '' || head.length === line.length) return undefined
  const [name = '', ...parameters] = splitOutsideQuotes(head, ';')
  return {
    name: name.trim().toUpperCase(),
    params: new Map(parameters.filter((text) => text.includes('=')).map(parseParameter)),
    value: line.slice(head.length + 1)
  }
}

function parseParameter(text: string): [name: string, value: string] {
  const equals = text.indexOf('=')
  const value = text.slice(equals + 1).replaceAll('"', '')
  return [text.slice(0, equals).trim().toUpperCase(), value.trim()]
}

export function unescapeText(value: string): string {
  return value.replace(/\\([\\;,nN])/g, (_, character: string) => (/n/i.test(character) ? '\n' : character))
}
