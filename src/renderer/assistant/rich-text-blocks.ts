import { hasText, linesOf } from './answer-draft.ts'
import { CITATION } from './citations.ts'

// All the form that an answer can have. It knows neither pictures nor links on purpose: a mail could talk the
// model into writing one whose address carries other mail away.

export type Inline =
  { readonly kind: 'text' | 'bold'; readonly text: string } | { readonly kind: 'citation'; readonly ref: string }

export interface Block {
  readonly kind: 'paragraph' | 'bullets' | 'numbers'
  readonly lines: (readonly Inline[])[]
}

const BULLET = /^\s*[-*•]\s+(?=\S)/
const NUMBER = /^\s*\d{1,3}[.)]\s+(?=\S)/
const HEADING = /^\s*#{1,6}\s+(?=\S)/
const MARK = new RegExp(String.raw`\*\*([^*\n]+)\*\*|${CITATION.source}`, 'g')

export function parseRichText(text: string): readonly Block[] {
  const blocks: Block[] = []
  let afterBlank = false
  for (const line of linesOf(text).filter((each) => !/^\s*```/.test(each))) {
    if (hasText(line)) {
      const [kind, inlines] = parseLine(line)
      const last = blocks.at(-1)
      // A list goes on across blank lines; a paragraph doesn't.
      if (last?.kind === kind && !(afterBlank && kind === 'paragraph')) last.lines.push(inlines)
      else blocks.push({ kind, lines: [inlines] })
    }
    afterBlank = !hasText(line)
  }
  return blocks
}

function parseLine(line: string): readonly [Block['kind'], readonly Inline[]] {
  if (BULLET.test(line)) return ['bullets', parseInline(line.replace(BULLET, ''))]
  if (NUMBER.test(line)) return ['numbers', parseInline(line.replace(NUMBER, ''))]
  return ['paragraph', HEADING.test(line) ? [{ kind: 'bold', text: line.replace(HEADING, '') }] : parseInline(line)]
}

function parseInline(text: string): readonly Inline[] {
  const inlines: Inline[] = []
  let position = 0
  for (const { 0: mark, 1: bold, index } of text.matchAll(MARK)) {
    if (index > position) inlines.push({ kind: 'text', text: text.slice(position, index) })
    if (bold) inlines.push({ kind: 'bold', text: bold })
    else for (const [ref] of mark.matchAll(/m\d+/g)) inlines.push({ kind: 'citation', ref })
    position = index + mark.length
  }
  return position < text.length ? [...inlines, { kind: 'text', text: text.slice(position) }] : inlines
}
