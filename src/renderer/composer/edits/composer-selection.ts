import type { Editor } from '@tiptap/core'
import { createSelectionStore, type SelectionEdit, selectionEdits } from '../../selection/selection-edits.ts'
import { useUi } from '../../state/ui.ts'
import { insertAfterRange, keepOuterWhitespace, replaceRange, type TextRange } from './selected-text.ts'

export const useComposerSelection = createSelectionStore<TextRange>()
export const composerSelection = selectionEdits(useComposerSelection)

/** Puts the result into the body, which is the end of the edit. */
export function applyEdit(editor: Editor, edit: SelectionEdit<TextRange>, how: 'replace' | 'insert'): void {
  if (edit.status !== 'done') return
  const { source, result } = edit
  const applied =
    how === 'replace'
      ? replaceRange(editor, source, keepOuterWhitespace(source.text, result))
      : insertAfterRange(editor, source, result.trim())
  composerSelection.discard()
  if (!applied) useUi.getState().pushToast({ message: 'The selected text changed, so the AI result was not applied.' })
}
