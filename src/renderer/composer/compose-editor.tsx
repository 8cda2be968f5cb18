import type { Editor } from '@tiptap/core'
import { useEffect, useRef } from 'react'
import { createBodyEditor } from './body-editor.ts'
import './compose-editor.css'

interface ComposeEditorProps {
  /** The card has room to show more than a few empty lines. */
  readonly roomy: boolean
  /** Gets the editor once it is there, and null when it goes. */
  readonly onEditor: (editor: Editor | null) => void
  readonly onSubmit: () => void
}

/** The body of the draft. One editor serves the card for as long as it is shown. */
export function ComposeEditor({ roomy, onEditor, onSubmit }: ComposeEditorProps) {
  const place = useRef<HTMLDivElement>(null)
  useEffect(() => {
    if (!place.current) return
    const editor = createBodyEditor(place.current, onSubmit)
    onEditor(editor)
    return () => {
      onEditor(null)
      editor.destroy()
    }
  }, [onEditor, onSubmit])
  return <div ref={place} className={`compose-editor ${roomy ? '[--least:140px]' : '[--least:4.8em]'}`} />
}
