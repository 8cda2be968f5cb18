import type { Editor } from '@tiptap/core'
import { type RefObject, useEffect, useState } from 'react'
import { readSelection, type TextRange } from './selected-text.ts'

const SETTLE_MS = 150

/** The text selected in the body, once the user is done selecting. Null from the moment that it or the body changes. */
export function useSettledSelection(editor: Editor): TextRange | null {
  const [range, setRange] = useState<TextRange | null>(null)
  useEffect(() => {
    const listening = new AbortController()
    const { signal } = listening
    let timer: ReturnType<typeof setTimeout> | undefined
    let seen = editor.state
    let unread = true
    let dragging = false

    const readSoon = () => {
      clearTimeout(timer)
      timer = setTimeout(() => {
        // A panel that came up under the pointer would be drawn into the selection.
        if (dragging || !unread) return
        unread = false
        setRange(readSelection(editor))
      }, SETTLE_MS)
    }
    const follow = () => {
      const { doc, selection } = editor.state
      if (doc === seen.doc && selection.from === seen.selection.from && selection.to === seen.selection.to) return
      seen = editor.state
      unread = true
      setRange(null)
      readSoon()
    }
    const drag = ({ type }: Event) => {
      dragging = type === 'pointerdown'
      readSoon()
    }

    editor.on('transaction', follow)
    editor.view.dom.addEventListener('pointerdown', drag, { signal })
    for (const type of ['pointerup', 'pointercancel', 'keydown']) window.addEventListener(type, drag, { signal })
    readSoon()
    return () => {
      editor.off('transaction', follow)
      listening.abort()
      clearTimeout(timer)
    }
  }, [editor])
  return range
}

/** Whether the user was last in the body or in the panel. A button that vanishes with the focus doesn't end that. */
export function useIsAttended({ view }: Editor, panel: RefObject<HTMLElement | null>): boolean {
  const [attended, setAttended] = useState(() => view.hasFocus())
  useEffect(() => {
    const listening = new AbortController()
    const holds = (node: unknown) =>
      node instanceof Node && [view.dom, panel.current].some((own) => own?.contains(node))
    const options = { capture: true, signal: listening.signal }
    window.addEventListener('focusin', ({ target }) => setAttended(holds(target)), options)
    // These two move the focus without a word: a click on nothing, and one into a mail's frame.
    window.addEventListener(
      'click',
      ({ target }) => setAttended(holds(target) || holds(document.activeElement)),
      options
    )
    window.addEventListener('blur', () => setAttended(holds(document.activeElement)), { signal: listening.signal })
    return () => listening.abort()
  }, [view, panel])
  return attended
}

/** Keeps the range marked while the panel has the focus, and with it the window's one selection. */
export function useHighlight(editor: Editor, range: TextRange): void {
  useEffect(() => {
    CSS.highlights.set('being-edited', new Highlight(domRange(editor, range)))
    return () => {
      CSS.highlights.delete('being-edited')
    }
  }, [editor, range])
}

export function domRange({ view, state }: Editor, { from, to }: TextRange): Range {
  // The body may have shrunk since the last render.
  const [start, end] = [from, to].map((position) => view.domAtPos(Math.min(position, state.doc.content.size)))
  const range = new Range()
  if (start) range.setStart(start.node, start.offset)
  if (end) range.setEnd(end.node, end.offset)
  return range
}
