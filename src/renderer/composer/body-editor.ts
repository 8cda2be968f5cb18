import { createDocument, Editor } from '@tiptap/core'
import { TableKit } from '@tiptap/extension-table'
import type { ParseOptions } from '@tiptap/pm/model'
import { EditorState, Selection } from '@tiptap/pm/state'
import StarterKit from '@tiptap/starter-kit'
import { attachFiles } from './attach-files.ts'
import { type ComposeState, isEditable, useCompose } from './compose-store.ts'
import { carriesFiles, isFilePaste } from './dragged-files.ts'
import { textOfBody } from './text-of-html.ts'

const EXTENSIONS = [
  StarterKit.configure({
    heading: false,
    code: false,
    codeBlock: false,
    horizontalRule: false,
    // It would end many a mail with an empty paragraph.
    trailingNode: false,
    link: { openOnClick: false, autolink: true }
  }),
  TableKit
]

/** What the editor wrote has no white space between its elements, and what it has inside them counts. */
const PARSE_OPTIONS: ParseOptions = { preserveWhitespace: true }

/** The editor of the draft's body. It follows the composer's store until it is destroyed. */
export function createBodyEditor(element: HTMLElement, onSubmit: () => void): Editor {
  const editor = new Editor({
    element,
    extensions: EXTENSIONS,
    content: useCompose.getState().draft?.html ?? '',
    parseOptions: PARSE_OPTIONS,
    textDirection: 'auto',
    editable: isEditable(useCompose.getState()),
    // Also while it is read-only, so that the focus stays.
    coreExtensionOptions: { tabindex: { value: '0' } },
    editorProps: {
      attributes: () => ({
        'aria-label': 'Message body',
        'aria-multiline': 'true',
        'data-selection-managed': '',
        ...(useCompose.getState().ai.status === 'streaming' && { 'data-streaming': '' })
      }),
      handleKeyDown(_view, event) {
        if (event.key !== 'Enter' || !(event.metaKey || event.ctrlKey)) return false
        onSubmit()
        return true
      },
      handlePaste(_view, { clipboardData }) {
        if (!clipboardData || !isFilePaste(clipboardData)) return false
        void attachFiles(Array.from(clipboardData.files))
        return true
      },
      // The card around the editor attaches dropped files.
      handleDrop: (_view, { dataTransfer }) => carriesFiles(dataTransfer)
    },
    onUpdate() {
      const { ai, setBody } = useCompose.getState()
      // While the AI writes, the body is its own.
      if (ai.status === 'streaming') return
      const html = editor.getHTML()
      setBody(html, textOfBody(html))
    }
  })
  const stop = useCompose.subscribe((state, previous) => follow(editor, state, previous))
  editor.on('destroy', stop)
  return editor
}

function follow(editor: Editor, state: ComposeState, previous: ComposeState): void {
  const reloads = state.contentVersion !== previous.contentVersion
  if (reloads) loadBody(editor, state.draft?.html ?? '', state.draft?.id === previous.draft?.id)
  if (isEditable(state) !== isEditable(previous)) editor.setEditable(isEditable(state), false)
  if (state.ai.status === 'streaming' && (reloads || previous.ai.status !== 'streaming')) focusEnd(editor)
}

/**
 * Shows a body that was not typed here: nothing is reported as a change, and undoing doesn't lead behind it.
 * Another draft's body starts with an empty history, or undoing would bring back the last draft's text.
 */
function loadBody(editor: Editor, html: string, keepsHistory: boolean): void {
  const { state, view } = editor
  const doc = createDocument(html, editor.schema, PARSE_OPTIONS)
  if (!keepsHistory) view.updateState(EditorState.create({ doc, plugins: state.plugins }))
  const { tr } = editor.state
  if (keepsHistory && !doc.eq(state.doc)) tr.replaceWith(0, state.doc.content.size, doc.content)
  view.dispatch(tr.setMeta('addToHistory', false).setMeta('preventUpdate', true))
}

function focusEnd({ state, view }: Editor): void {
  view.dispatch(state.tr.setSelection(Selection.atEnd(state.doc)).scrollIntoView())
  view.dom.focus({ preventScroll: true })
}
