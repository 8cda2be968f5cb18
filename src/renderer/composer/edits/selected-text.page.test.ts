import type { Editor } from '@tiptap/core'
import { afterEach, expect, test } from 'vitest'
import { useUi } from '../../state/ui.ts'
import { createBodyEditor } from '../body-editor.ts'
import { useCompose } from '../compose-store.ts'
import { createDraft } from '../create-draft.ts'
import { applyEdit } from './composer-selection.ts'
import { readSelection, type TextRange } from './selected-text.ts'

let editor: Editor
afterEach(() => {
  editor.destroy()
  document.body.replaceChildren()
})

const html = () => useCompose.getState().draft?.html.replaceAll(' dir="auto"', '')

function select(body: string, range?: { from: number; to: number }): TextRange {
  useCompose.getState().open({ ...createDraft('a'), html: body })
  editor = createBodyEditor(document.body.appendChild(document.createElement('div')), () => {})
  if (range) editor.commands.setTextSelection(range)
  else editor.commands.selectAll()
  return readSelection(editor) as TextRange
}

const apply = (source: TextRange, how: 'replace' | 'insert', result: string) =>
  applyEdit(editor, { source, request: { action: 'polish' }, run: 1, status: 'done', result }, how)

test.each([
  ['<p>a  hello  b</p>', { from: 2, to: 11 }, 'replace', ' Hi\n', '<p>a  Hi  b</p>'],
  ['<p>one</p><p>two</p>', { from: 1, to: 6 }, 'replace', '1', '<p>1</p><p>two</p>'],
  ['<p>a x b</p>', { from: 3, to: 4 }, 'replace', 'A\r\n\r\nB\n<i>', '<p>a A</p><p>B<br>&lt;i&gt; b</p>'],
  ['<p>one</p><p>two</p>', undefined, 'replace', 'A\n\nB', '<p>A</p><p>B</p>'],
  ['<ul><li><p>a x</p></li></ul>', { from: 5, to: 6 }, 'replace', 'y', '<ul><li><p>a y</p></li></ul>'],
  [
    '<ul><li><p>a</p></li><li><p>b</p></li></ul>',
    undefined,
    'replace',
    'A\n\nB',
    '<ul><li><p>A</p></li><li><p>B</p></li></ul>'
  ],
  ['<p>a x b</p><p>c</p>', { from: 3, to: 4 }, 'insert', 'A\n\nB', '<p>a x b</p><p>A</p><p>B</p><p>c</p>'],
  ['<blockquote><p>a</p></blockquote>', undefined, 'insert', 'A', '<blockquote><p>a</p></blockquote><p>A</p>']
] as const)('%s %j, %s %j, and one step back', (body, range, how, result, expected) => {
  apply(select(body, range), how, result)
  expect(html()).toBe(expected)
  editor.commands.insertContent('!')
  editor.commands.undo()
  expect(html()).toBe(expected)
  editor.commands.undo()
  expect(html()).toBe(body)
})

const LINK =
  '<a target="_blank" rel="noopener noreferrer nofollow" href="https://x.test/boat">our <strong>boat</strong></a>'

test('the AI reads where a link leads, and only words that it has changed lose it, but not its address', () => {
  const source = select(`<p>See ${LINK}</p><p>https://y.test</p>`)
  expect(source.text).toBe('See our boat <https://x.test/boat>\n\nhttps://y.test')
  const plain = LINK.replaceAll(/<.?strong>/g, '')
  const results = [
    ['Look at our boat <https://x.test/boat>.', `<p>Look at ${plain}.</p>`],
    ['Look at our boat.', `<p>Look at ${plain}.</p>`],
    ['Our ship <https://x.test/boat>', '<p>Our ship &lt;https://x.test/boat&gt;</p>']
  ] as const
  for (const [result, expected] of results) {
    apply(readSelection(editor) as TextRange, 'replace', result)
    expect(html()).toBe(expected)
    editor.commands.undo()
    editor.commands.selectAll()
  }
})

test('a result for text that has changed is not applied', () => {
  const source = select('<p>hello</p>', { from: 1, to: 6 })
  editor.commands.insertContentAt(1, 'Oh, ')
  apply(source, 'replace', 'Hi')
  expect(html()).toBe('<p>Oh, hello</p>')
  expect(useUi.getState().toasts.at(-1)?.message).toBe('The selected text changed, so the AI result was not applied.')
})
