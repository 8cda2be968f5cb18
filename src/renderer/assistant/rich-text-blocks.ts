import { BOLD_WORDS } from '../../shared/text.ts'
import { hasText, linesOf } from './answer-draft.ts'
import { CITATION, stripCitations } from './citations.ts'

// All the form that an answer can have. It knows neither pictures nor links on purpose: a mail could talk the
// model into writing one whose address carries other mail away.

export type Inline =
  { readonly kind: 'text' | 'bold'; readonly text: string } | { readonly kind: 'citation'; readonly ref: string }

export interface Block {
  readonly kind: 'paragraph' | 'bullets' | 'numbers'
  /** As they were written. */
  readonly lines: string[]
}

const BULLET = /^\s*[-*•]\s+(?=\S)/
const NUMBER = /^\s*\d{1,3}[.)]\s+(?=\S)/
const HEADING = /^\s*#{1,6}\s+(?=\S)/

export function parseRichText(text: string): readonly Block[] {
  const blocks: Block[] = []
  let afterBlank = false
  for (const line of linesOf(text).filter((each) => !/^\s*```/.test(each))) {
    if (hasText(line)) {
      const kind = kindOf(line)
      const last = blocks.at(-1)
      // A list goes on across blank lines; a paragraph doesn't.
      if (last?.kind === kind && !(afterBlank && kind === 'paragraph')) last.lines.push(line)
      else blocks.push({ kind, lines: [line] })
    }
    afterBlank = !hasText(line)
  }
  return blocks
}

function kindOf(line: string): Block['kind'] {
  if (BULLET.test(line)) return 'bullets'
  return NUMBER.test(line) ? 'numbers' : 'paragraph'
}

/** A line of a block, without the mark that made it an item or a heading. */
export function parseInline(line: string): readonly Inline[] {
  const isHeading = HEADING.test(line)
  const mark = [HEADING, BULLET, NUMBER].find((each) => each.test(line))
  // Between two pieces of plain text stands what is bold.
  const pieces = (mark ? line.replace(mark, '') : line).split(BOLD_WORDS)
  return pieces.flatMap((piece, index) => withCitations(piece, isHeading || index % 2 === 1 ? 'bold' : 'text'))
}

function withCitations(text: string, kind: 'text' | 'bold'): readonly Inline[] {
  const inlines: Inline[] = []
  let position = 0
  for (const { 0: citation, index } of text.matchAll(CITATION)) {
    if (index > position) inlines.push({ kind, text: text.slice(position, index) })
    for (const [ref] of citation.matchAll(/m\d+/g)) inlines.push({ kind: 'citation', ref })
    position = index + citation.length
  }
  return position < text.length ? [...inlines, { kind, text: text.slice(position) }] : inlines
}

/** The text for those who see neither bold nor citations. */
export function plainWords(text: string): string {
  return stripCitations(text.replace(/^[ \t]*#{1,6}[ \t]+(?=\S)/gm, '').replace(BOLD_WORDS, '$1'))
}
