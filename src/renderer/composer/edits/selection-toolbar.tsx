import type { Editor } from '@tiptap/core'
import { ArrowDown } from 'lucide-react'
import { type RefObject, useEffect, useEffectEvent, useRef, useState } from 'react'
import { pillTinted, smallPrimary } from '../../kit/styles.ts'
import { copyText } from '../../selection/copy-text.ts'
import { LanguagePicker } from '../../selection/language-picker.tsx'
import { SelectionResultCard } from '../../selection/result-card.tsx'
import type { SelectionEdit, SelectionRequest } from '../../selection/selection-edits.ts'
import { SelectionPanel } from '../../selection/selection-panel.tsx'
import { applyEdit, composerSelection, useComposerSelection } from './composer-selection.ts'
import { EditPill } from './edit-pill.tsx'
import { SelectionInstructionCard } from './instruction-card.tsx'
import { type TextRange, wordsIn } from './selected-text.ts'
import { domRange, useHighlight, useIsAttended, useSettledSelection } from './use-body-selection.ts'

/** Offers the AI's help with whatever is selected in the body. */
export function SelectionToolbar({ editor }: { readonly editor: Editor }) {
  const panel = useRef<HTMLDivElement>(null)
  const range = useSettledSelection(editor)
  const attended = useIsAttended(editor, panel)
  return range && <RangeTools editor={editor} range={range} panel={panel} shown={attended} />
}

interface RangeToolsProps {
  readonly editor: Editor
  readonly range: TextRange
  readonly panel: RefObject<HTMLDivElement | null>
  readonly shown: boolean
}

/** Lives as long as one selection in an unchanged body, and so does all that was asked about it. */
function RangeTools({ editor, range, panel, shown }: RangeToolsProps) {
  const edit = useComposerSelection(({ edit }) => edit)
  const [view, setView] = useState<'pill' | 'picker' | 'instruction'>('pill')
  const [instruction, setInstruction] = useState('')
  const ask = (request: SelectionRequest) => composerSelection.start(range, request)
  const backToText = () => {
    composerSelection.discard()
    setView('pill')
    setInstruction('')
    editor.view.focus()
  }

  useHighlight(editor, range)
  useEffect(() => composerSelection.discard, [])
  useEffect(() => {
    if (edit?.request.action === 'custom') applyEdit(editor, edit, 'replace')
  }, [editor, edit])

  const closeOnEscape = useEffectEvent((event: KeyboardEvent) => {
    const isOpen = edit !== null || view !== 'pill' || panel.current?.contains(document.activeElement)
    if (event.key !== 'Escape' || event.isComposing || !isOpen) return
    event.preventDefault()
    event.stopImmediatePropagation()
    backToText()
  })
  useEffect(() => {
    if (!shown) return
    const listening = new AbortController()
    const { signal } = listening
    window.addEventListener('keydown', (event) => closeOnEscape(event), { capture: true, signal })
    editor.view.dom.addEventListener('keydown', (event) => enterPanel(event, panel.current), { signal })
    return () => listening.abort()
  }, [editor, panel, shown])

  if (!shown) return null
  return (
    <SelectionPanel ref={panel} source={editor.view.dom} anchor={() => domRange(editor, range).getBoundingClientRect()}>
      {view === 'instruction' ? (
        <SelectionInstructionCard
          instruction={instruction}
          edit={edit}
          onChange={setInstruction}
          onBack={backToText}
          onRun={() => ask({ action: 'custom', instruction })}
          onStop={composerSelection.discard}
        />
      ) : edit ? (
        <SelectionResultCard
          edit={edit}
          onDiscard={composerSelection.discard}
          onRetry={composerSelection.retry}
          actions={edit.request.action !== 'explain' && <ApplyButtons editor={editor} edit={edit} />}
        />
      ) : view === 'picker' ? (
        <LanguagePicker onBack={() => setView('pill')} onPick={(language) => ask({ action: 'translate', language })} />
      ) : (
        <EditPill onAsk={ask} onOpen={setView} onCopy={() => copyText(wordsIn(editor, range))} />
      )}
    </SelectionPanel>
  )
}

function ApplyButtons({ editor, edit }: { readonly editor: Editor; readonly edit: SelectionEdit<TextRange> }) {
  return (
    <>
      <button type="button" className={smallPrimary} onClick={() => applyEdit(editor, edit, 'replace')}>
        Replace
      </button>
      <button type="button" className={pillTinted} onClick={() => applyEdit(editor, edit, 'insert')}>
        <ArrowDown aria-hidden size={14} />
        Insert below
      </button>
    </>
  )
}

/** The panel hangs at the end of the page. Tab leads there, and where lists and tables use that key, Alt+F10. */
function enterPanel(event: KeyboardEvent, panel: HTMLElement | null): void {
  const { key, shiftKey, altKey, defaultPrevented } = event
  if (!((key === 'Tab' && !shiftKey && !defaultPrevented) || (key === 'F10' && altKey))) return
  event.preventDefault()
  panel?.querySelector('button')?.focus()
}
