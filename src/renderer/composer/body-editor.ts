import { createDocument, Editor, Extension, getNodeType, InputRule, wrappingInputRule } from '@tiptap/core'
import { TableKit } from '@tiptap/extension-table'
import { closeHistory } from '@tiptap/pm/history'
import { DOMParser, Fragment, type ParseOptions, type ResolvedPos, type Schema, Slice } from '@tiptap/pm/model'
import { EditorState, Selection } from '@tiptap/pm/state'
import { isInTable } from '@tiptap/pm/tables'
import StarterKit from '@tiptap/starter-kit'
import { ENDS_ADDRESS } from '../../shared/web-links.ts'
import { latinKey } from '../kit/latin-key.ts'
import { isEditable, useCompose } from './compose-store.ts'
import { attachFiles } from './files/attach-files.ts'
import { carriesFiles, isFilePaste } from './files/dragged-files.ts'
import { textOfBody } from './text-of-html.ts'

const BESIDE_ADDRESS = new RegExp(`[${ENDS_ADDRESS}]`)

/** Many go on typing the dash or the number that the list has put there already. */
const REPEATED_MARK = new InputRule({
  find: /^\s*(?:[-*]|(\d+)\.)\s$/,
  handler({ state: { selection, tr }, range, match: [, number] }) {
    const { $from } = selection
    const list = $from.depth > 2 ? $from.node(-2) : undefined
    const shown = list?.type.name === 'orderedList' ? String(list.attrs.start + $from.index(-2)) : undefined
    const isItem = list?.type.name === 'bulletList' || shown !== undefined
    if (!isItem || number !== shown) return null
    tr.delete(range.from, range.to)
  }
})

/** The only marks that format as they are typed. Letters hold "2 * 3 * 4", "+ 100" and "5. May", and mean them. */
const TYPED_BLOCKS = Extension.create({
  name: 'typedBlocks',
  addInputRules() {
    const block = (name: string, find: RegExp) =>
      wrappingInputRule({
        find,
        type: getNodeType(name, this.editor.schema),
        // A new "1." begins a new list.
        joinPredicate: () => name !== 'orderedList'
      })
    return [
      REPEATED_MARK,
      block('bulletList', /^\s*[-*]\s$/),
      block('orderedList', /^\s*1\.\s$/),
      block('blockquote', /^\s*>\s$/)
    ]
  }
})

const EXTENSIONS = [
  TYPED_BLOCKS,
  StarterKit.configure({
    heading: false,
    code: false,
    codeBlock: false,
    horizontalRule: false,
    // Only a table can't be left by writing on, and needs a line below.
    trailingNode: { notAfter: ['bulletList', 'orderedList', 'blockquote'] },
    link: {
      openOnClick: false,
      autolink: true,
      // Neither "10.0.0.1" nor an address with the sentence that East Asian writers put right behind it.
      shouldAutoLink: (address) => /\.[a-z]/i.test(address) && !BESIDE_ADDRESS.test(address)
    }
  }),
  TableKit
]

/** What the editor wrote has no white space between its elements, and what it has inside them counts. */
const PARSE_OPTIONS: ParseOptions = { preserveWhitespace: true }

/**
 * Office programs copy hidden rows and the comments of reviewers along, which nobody means to send. Browsers copy only
 * what shows, and may still write "display: none" on it: theirs has a space.
 */
const COPIED_UNSEEN = [
  '[style*="display:none"]',
  '[style*="mso-element:comment-list"]',
  '[style*="mso-special-character:comment"]',
  '.msocomanchor',
  'comment'
].join()

/** The editor of the draft's body. It follows the composer's store until it is destroyed. */
export function createBodyEditor(element: HTMLElement, onSubmit: () => void): Editor {
  const editor = new Editor({
    element,
    extensions: EXTENSIONS,
    enableInputRules: [TYPED_BLOCKS],
    enablePasteRules: ['link'],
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
        // The card attaches. With Caps Lock on, the editor would select all, and the next letter take its place.
        if (isAttachShortcut(event)) return true
        if (event.key !== 'Enter' || !(event.metaKey || event.ctrlKey)) return false
        onSubmit()
        return true
      },
      handlePaste(_view, { clipboardData }) {
        if (!clipboardData || !isFilePaste(clipboardData)) return false
        void attachFiles(Array.from(clipboardData.files))
        return true
      },
      clipboardTextParser: parsePastedText,
      transformPasted: (slice, { state }) => (isInTable(state) ? slice : withLineBelowTable(slice)),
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
  editor.view.setProps({ clipboardParser: clipboardParser(editor.schema) })
  editor.on('destroy', followStore(editor))
  return editor
}

function clipboardParser(schema: Schema): DOMParser {
  return new DOMParser(schema, [{ tag: COPIED_UNSEEN, ignore: true }, ...DOMParser.fromSchema(schema).rules])
}

/** "Add attachment" while the draft has the focus; elsewhere the same keys archive. */
export function isAttachShortcut(event: KeyboardEvent): boolean {
  const { metaKey, ctrlKey, shiftKey, altKey } = event
  return (metaKey || ctrlKey) && shiftKey && !altKey && latinKey(event).toLowerCase() === 'a'
}

/** The lines of an address stay together. Left to itself, the editor makes a paragraph of each. */
function parsePastedText(text: string, place: ResolvedPos): Slice {
  const { schema } = place.doc.type
  const inline = (piece: string) => (piece === '\n' ? schema.node('hardBreak') : schema.text(piece)).mark(place.marks())
  const blocks = text.replace(/\r\n?/g, '\n').split(/\n{2,}/)
  const paragraphs = blocks.map((block) =>
    schema.node('paragraph', null, (block.match(/\n|[^\n]+/g) ?? []).map(inline))
  )
  return new Slice(Fragment.from(paragraphs), 1, 1)
}

/** Whoever pastes a table writes on below it, not in its last cell. */
function withLineBelowTable(slice: Slice): Slice {
  const { content, openStart } = slice
  const last = content.lastChild
  if (last?.type.name !== 'table') return slice
  // The editor sets it anew. Chromium would write the next letter where the cursor stood before the table came.
  getSelection()?.removeAllRanges()
  return new Slice(content.addToEnd(last.type.schema.node('paragraph')), openStart, 1)
}

function followStore(editor: Editor): () => void {
  const { before } = useCompose.getState().ai
  // Each redraw of a run replaces the whole text, and the history doesn't survive that: this is where it is kept.
  let beforeRun = before ? freshState(editor, before.html) : editor.state

  return useCompose.subscribe((state, previous) => {
    const html = state.draft?.html ?? ''
    const sameDraft = state.draft?.id === previous.draft?.id
    const streams = state.ai.status === 'streaming'
    const streamed = previous.ai.status === 'streaming'
    const reloads = state.contentVersion !== previous.contentVersion
    if (streams && !streamed) {
      beforeRun = editor.state
      // While it is still editable, or the cursor would stay behind. And once: whoever goes elsewhere is left there.
      editor.view.focus()
    }
    if (reloads) loadBody(editor, html, sameDraft)
    if (streamed && !streams && sameDraft) settleRun(editor, beforeRun, html)
    if (isEditable(state) !== isEditable(previous)) editor.setEditable(isEditable(state), false)
    if (streams && (reloads || !streamed)) showEnd(editor)
  })
}

/** Makes one undo step of whatever a run of the AI has left, and none when it has left the body as it was. */
function settleRun({ view, schema }: Editor, beforeRun: EditorState, html: string): void {
  view.updateState(beforeRun)
  const doc = createDocument(html, schema, PARSE_OPTIONS)
  if (!doc.eq(beforeRun.doc)) {
    const tr = closeHistory(view.state.tr).replaceWith(0, beforeRun.doc.content.size, doc.content)
    view.dispatch(tr.setSelection(Selection.atEnd(tr.doc)).setMeta('preventUpdate', true).scrollIntoView())
  }
  view.dispatch(closeHistory(view.state.tr))
}

/**
 * Shows a body that was not typed here: nothing is reported as a change, and undoing doesn't lead behind it.
 * Another draft's body starts with an empty history, or undoing would bring back the last draft's text.
 */
function loadBody(editor: Editor, html: string, keepsHistory: boolean): void {
  const { view } = editor
  const loaded = freshState(editor, html)
  if (!keepsHistory) view.updateState(loaded)
  const { tr, doc } = view.state
  if (!loaded.doc.eq(doc)) tr.replaceWith(0, doc.content.size, loaded.doc.content)
  view.dispatch(tr.setMeta('addToHistory', false).setMeta('preventUpdate', true))
}

function freshState({ schema, state }: Editor, html: string): EditorState {
  return EditorState.create({ doc: createDocument(html, schema, PARSE_OPTIONS), plugins: state.plugins })
}

function showEnd({ state, view }: Editor): void {
  view.dispatch(state.tr.setSelection(Selection.atEnd(state.doc)).scrollIntoView())
}
