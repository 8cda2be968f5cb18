import type { ParsedMessage } from './parse-source.ts'

/** The first header of that name as it was sent, on one line. */
export function rawHeader({ headerLines }: Pick<ParsedMessage, 'headerLines'>, name: string): string | undefined {
  const line = headerLines.find(({ key }) => key === name.toLowerCase())?.line
  return line
    ?.slice(line.indexOf(':') + 1)
    .replace(/\r?\n[ \t]+/g, ' ')
    .trim()
}
