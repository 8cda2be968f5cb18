import type { Mark, Node } from '@tiptap/pm/model'
import { addressAfter } from '../text-of-html.ts'

// The AI edits plain text: a link's address goes along in it, and the link is made again from the answer.

/** Words with the same link, or with none. */
export interface Piece {
  readonly text: string
  readonly link?: Mark | undefined
}

/** What stands in a part of a paragraph. */
export function piecesOf(doc: Node, { from, to }: { readonly from: number; readonly to: number }): readonly Piece[] {
  const pieces: Piece[] = []
  doc.nodesBetween(from, to, (node, start) => {
    if (!node.isInline) return
    const text = node.text?.slice(Math.max(0, from - start), to - start) ?? '\n'
    const link = node.marks.find(({ type }) => type.name === 'link')
    const last = pieces.at(-1)
    // Bold words in the middle of a link don't end it.
    if (last && last.link?.attrs.href === link?.attrs.href) pieces.splice(-1, 1, { text: last.text + text, link })
    else pieces.push({ text, link })
  })
  return pieces
}

/** With the address after a link's words. */
export function spelledOut({ text, link }: Piece): string {
  return link ? text + addressAfter(text, link.attrs.href) : text
}

/** Where a link's words stand unchanged, they are a link again; after others its address is left to be read. */
export function linkAgain(paragraph: string, answer: string, links: readonly Piece[]): readonly Piece[] {
  const known = links.filter(({ text }) => text.trim() !== '').toSorted((a, b) => b.text.length - a.text.length)
  if (known.length === 0) return [{ text: paragraph }]
  const patterns = known.map(({ text, link }) => {
    const words = `(${RegExp.escape(text.trim())})`
    const address = addressAfter(text, link?.attrs.href).trim()
    if (address === '') return words
    // An answer that has dropped the address may have the words inside others.
    return answer.includes(address) ? `${words}\\s*${RegExp.escape(address)}` : `(?<!\\w)${words}(?!\\w)`
  })
  const pieces: Piece[] = []
  let position = 0
  for (const { 0: found, index, ...groups } of paragraph.matchAll(new RegExp(patterns.join('|'), 'gu'))) {
    const link = known.find((_, each) => groups[each + 1] !== undefined)
    if (index > position) pieces.push({ text: paragraph.slice(position, index) })
    pieces.push({ text: link?.text.trim() ?? '', link: link?.link })
    position = index + found.length
  }
  return [...pieces, { text: paragraph.slice(position) }]
}
