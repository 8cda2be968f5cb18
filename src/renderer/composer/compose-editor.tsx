import type { Editor } from '@tiptap/core'
import { useEffect, useRef } from 'react'
import { createBodyEditor } from './body-editor.ts'
import { sendComposer } from './sending/send-composer.ts'
import './compose-editor.css'

interface ComposeEditorProps {
  /** The card has room to show more than a few empty lines. */
  readonly roomy: boolean
  /** Gets the editor once it is there, and null when it goes. */
  readonly onEditor: (editor: Editor | null) => void
}

/**
 * Outlives the card, which goes whenever something takes the reader's place. After a rewrite by the AI,
 * its history is the only place that still has the user's own text.
 */
let bodyEditor: Editor | undefined

/** The body of the draft. */
export function ComposeEditor({ roomy, onEditor }: ComposeEditorProps) {
  const place = useRef<HTMLDivElement>(null)
  useEffect(() => {
    if (!place.current) return
    bodyEditor ??= createBodyEditor(place.current, sendComposer)
    place.current.append(bodyEditor.view.dom)
    onEditor(bodyEditor)
    return () => onEditor(null)
  }, [onEditor])
  return <div ref={place} className={`compose-editor ${roomy ? '[--least:140px]' : '[--least:4.8em]'}`} />
}
