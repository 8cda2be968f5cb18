import type { Editor } from '@tiptap/core'
import { closeHistory } from '@tiptap/pm/history'
import { Fragment, type Node, type Schema, Slice } from '@tiptap/pm/model'
import { Selection, type Transaction } from '@tiptap/pm/state'
import { linkAgain, type Piece, piecesOf, spelledOut } from './links.ts'

/** A part of the body, with the text that it had when it was selected. Addresses follow the words that link there. */
export interface TextRange {
  readonly from: number
  readonly to: number
  readonly text: string
}

type Place = Pick<TextRange, 'from' | 'to'>

const BLOCK_SEPARATOR = '\n\n'

/** Null when nothing but white space is selected. */
export function readSelection(editor: Editor): TextRange | null {
  const { from, to } = editor.state.selection
  const text = textOf(editor.state.doc, { from, to })
  return text.trim() === '' ? null : { from, to, text }
}

/** The same as the user reads it. */
export function wordsIn({ state }: Editor, { from, to }: TextRange): string {
  return state.doc.textBetween(from, to, BLOCK_SEPARATOR, '\n')
}

/** The text's first and last paragraph join those in which the range begins and ends. Answers whether it did. */
export function replaceRange(editor: Editor, range: TextRange, text: string): boolean {
  return apply(editor, range, (tr) => {
    const paragraphs = toParagraphs(editor.schema, text, linksIn(tr.doc, range))
    const blocks = selectedBlocks(tr.doc, range)
    if (blocks.length === paragraphs.childCount) {
      // One for one, so that the items of a list and the cells of a table stay what they are.
      for (const [index, { from, to }] of [...blocks.entries()].reverse()) {
        tr.replaceWith(from, to, paragraphs.child(index).content)
      }
    } else {
      tr.replace(range.from, range.to, new Slice(paragraphs, 1, 1))
    }
    return tr.mapping.map(range.to)
  })
}

/** Adds whole paragraphs after the one in which the range ends. Answers whether it did. */
export function insertAfterRange(editor: Editor, range: TextRange, text: string): boolean {
  return apply(editor, range, (tr) => {
    const end = tr.doc.resolve(range.to)
    const place = end.parent.isTextblock ? end.after() : tr.doc.content.size
    return tr.insert(place, toParagraphs(editor.schema, text, linksIn(tr.doc, range))).mapping.map(place)
  })
}

/** The AI sees and answers trimmed text, but the blanks and breaks at the selection's edges belong to the body. */
export function keepOuterWhitespace(source: string, result: string): string {
  const leading = source.slice(0, source.length - source.trimStart().length)
  return leading + result.trim() + source.slice(source.trimEnd().length)
}

/** Makes the change as one undo step, if the range still reads the same. `change` answers where its text ends. */
function apply(editor: Editor, range: TextRange, change: (tr: Transaction) => number): boolean {
  if (!holdsText(editor, range)) return false
  const { view } = editor
  const tr = closeHistory(view.state.tr)
  const end = change(tr)
  view.dispatch(tr.setSelection(Selection.near(tr.doc.resolve(end), -1)).scrollIntoView())
  view.dispatch(closeHistory(view.state.tr))
  view.focus()
  return true
}

/** What the range holds of each paragraph that it touches. */
function selectedBlocks(doc: Node, { from, to }: Place): readonly Place[] {
  const blocks: Place[] = []
  doc.nodesBetween(from, to, ({ isTextblock, nodeSize }, start) => {
    if (isTextblock) blocks.push({ from: Math.max(from, start + 1), to: Math.min(to, start + nodeSize - 1) })
  })
  return blocks
}

function holdsText({ state }: Editor, range: TextRange): boolean {
  return range.to <= state.doc.content.size && textOf(state.doc, range) === range.text
}

function textOf(doc: Node, place: Place): string {
  return selectedBlocks(doc, place)
    .map((block) => piecesOf(doc, block).map(spelledOut).join(''))
    .join(BLOCK_SEPARATOR)
}

function linksIn(doc: Node, place: Place): readonly Piece[] {
  return selectedBlocks(doc, place).flatMap((block) => piecesOf(doc, block).filter(({ link }) => link))
}

function toParagraphs(schema: Schema, text: string, links: readonly Piece[]): Fragment {
  const inline = ({ text, link }: Piece) =>
    (text.match(/\n|[^\n]+/g) ?? []).map((piece) =>
      piece === '\n' ? schema.node('hardBreak') : schema.text(piece, link && [link])
    )
  const blocks = text.replace(/\r\n?/g, '\n').split(/\n{2,}/)
  return Fragment.from(
    blocks.map((block) => schema.node('paragraph', null, linkAgain(block, text, links).flatMap(inline)))
  )
}
