/*
 * Shows a floating panel beside the selected text, with one of three contents: the actions, the
 * language picker or the card of a request. The selection comes from `usePageSelection`, the
 * request from the shared reader store. A button calls `ask`, which starts the request through
 * `readerSelection`; the store then holds an edit, and the panel switches to its card. When the
 * selection changes, both the edit and the view are reset.
 */
import { ChevronDown, CircleHelp, Copy, Languages } from 'lucide-react'
import { useRef, useState } from 'react'
import { IconButton } from '../../kit/icon-button.tsx'
import { useApp } from '../../state/app.ts'
import { type TargetLanguage, translationLanguage } from '../../state/languages.ts'
import { copyText } from '../copy-text.ts'
import { LanguagePicker } from '../language-picker.tsx'
import { SelectionResultCard } from '../result-card.tsx'
import { readerSelection, type SelectionSource, useReaderSelection } from '../selection-edits.ts'
import { SelectionPanel } from '../selection-panel.tsx'
import { PillDivider, ToolButton, ToolbarPill } from '../toolbar-parts.tsx'
import { selectionRect, selectionSource } from './page-selection.ts'
import { usePageSelection } from './use-page-selection.ts'

/** A popover has that role too, but is too small to hold a result. */
const DIALOG = ':is([role="dialog"], [role="alertdialog"]):not([data-popover])'

/** Translates, explains and copies text that is selected anywhere but in the draft's body. Mounted once. */
export function PageSelectionToolbar() {
  const panel = useRef<HTMLDivElement>(null)
  const [view, setView] = useState<'actions' | 'languages'>('actions')
  // An edit goes before `view`, so picking a language needs no change of view. Discarding the card
  // therefore leads back to the view that was open before, which may be the languages.
  const edit = useReaderSelection(({ edit }) => edit)
  // Runs when the selection is cleared, too. Without it, the card would go on showing an answer
  // about the former words beside the new ones.
  const selection = usePageSelection(panel, () => {
    readerSelection.discard()
    setView('actions')
  })
  if (!selection) return null

  // For words in a mail this is the mail's frame, an element of this page, so `closest` can find a
  // dialog of this page around it. The panel is then put into that dialog, otherwise into the
  // body.
  const source = selectionSource(selection)
  return (
    <SelectionPanel
      ref={panel}
      source={source}
      anchor={() => selectionRect(selection)}
      container={source.closest(DIALOG) ?? document.body}
    >
      {edit ? (
        <SelectionResultCard edit={edit} onDiscard={readerSelection.discard} onRetry={readerSelection.retry} />
      ) : view === 'languages' ? (
        <LanguagePicker
          onBack={() => setView('actions')}
          onPick={(language) => ask(selection, 'translate', language)}
        />
      ) : (
        <Actions selection={selection} onOtherLanguage={() => setView('languages')} />
      )}
    </SelectionPanel>
  )
}

interface ActionsProps {
  readonly selection: SelectionSource
  readonly onOtherLanguage: () => void
}

/**
 * One language, derived from the preference for summaries, serves both the quick translation and
 * the explanation.
 */
function Actions({ selection, onOtherLanguage }: ActionsProps) {
  const target = useApp(({ prefs }) => translationLanguage(prefs.summaryLanguage))
  return (
    <ToolbarPill>
      <ToolButton icon={<Languages size={15} />} onClick={() => ask(selection, 'translate', target)}>
        {`Translate to ${target}`}
      </ToolButton>
      <IconButton label="Translate to another language" size="sm" onClick={onOtherLanguage}>
        <ChevronDown size={15} />
      </IconButton>
      <ToolButton icon={<CircleHelp size={15} />} onClick={() => ask(selection, 'explain', target)}>
        Explain
      </ToolButton>
      <PillDivider />
      <ToolButton icon={<Copy size={15} />} onClick={() => void copyText(selection.text)}>
        Copy
      </ToolButton>
    </ToolbarPill>
  )
}

/**
 * The promise can be dropped, since `start` turns a failed request into an edit that the card
 * shows.
 */
function ask(selection: SelectionSource, action: 'translate' | 'explain', language: TargetLanguage): void {
  void readerSelection.start(selection, { action, language })
}
