import type { Editor } from '@tiptap/core'
import type { Node } from '@tiptap/pm/model'
import { textToHtml } from '../kit/html-text.ts'

/** Ends the body with the signature, unless it ends so already. */
export function insertSignature(editor: Editor, signature: string): void {
  const html = textToHtml(signature)
  if (html === '') return
  if (editor.isEmpty) {
    // With an empty line above it, to write on.
    editor.chain().setContent(`<p></p>${html}`).focus('start').run()
  } else if (signatureStart(editor.state.doc, signature) !== undefined) {
    editor.commands.focus('end')
  } else {
    editor.chain().focus('end').insertContentAt(editor.state.doc.content.size, html).focus('end').run()
  }
}

/** A body that ends with the old signature gets the new one in its place, or none. */
export function replaceSignature(editor: Editor, old = '', signature = ''): void {
  const { doc } = editor.state
  const start = signatureStart(doc, old)
  if (start === undefined) return
  const place = doc.resolve(start)
  // The last words of a sentence are no signature, even where they read like one.
  if (place.nodeBefore?.isText) return
  const from = place.nodeBefore ? start - place.nodeBefore.nodeSize : place.before()
  const html = textToHtml(signature)
  const chain = editor.chain().command(({ tr }) => {
    tr.delete(from, doc.content.size)
    return true
  })
  if (html === '') chain.run()
  else chain.command(({ tr, commands }) => commands.insertContentAt(tr.doc.content.size, html, KEEP_CURSOR)).run()
}

const KEEP_CURSOR = { updateSelection: false } as const

/** Where the signature begins, if the document ends with it. How its words are spaced doesn't matter. */
function signatureStart(document: Node, signature: string): number | undefined {
  const wanted = signature.replace(/\s+/g, '')
  let written = ''
  const positions: number[] = []
  document.descendants(({ text = '' }, position) => {
    for (const { 0: character, index } of text.matchAll(/\S/g)) {
      written += character
      positions.push(position + index)
    }
  })
  return wanted !== '' && written.endsWith(wanted) ? positions.at(-wanted.length) : undefined
}
