import type { Editor } from '@tiptap/core'
import { textToHtml } from '../kit/html-text.ts'
import { textOf } from './editor-text.ts'

/** Ends the body with the signature, unless it ends so already. */
export function insertSignature(editor: Editor, signature: string): void {
  const html = textToHtml(signature)
  if (html === '') return
  if (editor.isEmpty) {
    // With an empty line above it, to write on.
    editor.chain().setContent(`<p></p>${html}`).focus('start').run()
  } else if (squash(textOf(editor.state.doc)).endsWith(squash(signature))) {
    editor.commands.focus('end')
  } else {
    editor.chain().focus('end').insertContentAt(editor.state.doc.content.size, html).focus('end').run()
  }
}

function squash(text: string): string {
  return text.replace(/\s+/g, ' ').trim()
}
