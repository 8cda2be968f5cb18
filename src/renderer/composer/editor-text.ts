import type { Node } from '@tiptap/pm/model'

/** Stands between two blocks of text, once, however deep a list nests them. */
const BLOCK_SEPARATOR = '\n\n'

/** What the document says as plain text. */
export function textOf(document: Node, from = 0, to = document.content.size): string {
  return document.textBetween(from, to, BLOCK_SEPARATOR, ({ type }) => (type.name === 'hardBreak' ? '\n' : ''))
}
