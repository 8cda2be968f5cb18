/*
 * Drives the body editor in a real browser and compares what it writes into the compose store.
 * Typing, pasting and undoing happen in the editor, and the html and text of the draft are read
 * from the store. Some tests go the other way, changing the draft in the store and expecting the
 * editor to follow. The store and the submit mock are shared by the tests, so each test starts
 * with a fresh draft and a new, focused editor.
 */
import type { Editor } from '@tiptap/core'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { userEvent } from 'vitest/browser'
import { startSending } from '../testing/start-sending.ts'
import { createBodyEditor } from './body-editor.ts'
import { useCompose } from './compose-store.ts'
import { createDraft } from './create-draft.ts'
import { insertSignature, replaceSignature } from './insert-signature.ts'

const compose = () => useCompose.getState()
const open = (html = '', text = '') => compose().open({ ...createDraft('a'), html, text })
/**
 * The editor puts a dir attribute on its blocks. It is dropped here to keep the expected html
 * short.
 */
const plain = (html = '') => html.replaceAll(' dir="auto"', '')
const html = () => plain(compose().draft?.html)

/**
 * A paste event made by a script inserts nothing by itself, so whatever appears afterwards comes
 * from the editor's own handling. It has to bubble and be cancelable to pass for a real one.
 */
const paste = (clipboardData: DataTransfer) =>
  editor.view.dom.dispatchEvent(new ClipboardEvent('paste', { clipboardData, bubbles: true, cancelable: true }))

let editor: Editor
const submit = vi.fn()
// The draft is opened before the editor is made, so that the editor doesn't start with what the
// last test left in the store. Focus comes last because the keyboard types into whatever has it.
beforeEach(() => {
  open()
  const element = document.createElement('div')
  document.body.append(element)
  editor = createBodyEditor(element, submit)
  editor.view.focus()
})
// Empties the whole page and not just the editor's element, since one test adds a style and
// content of its own.
afterEach(() => {
  editor.destroy()
  document.body.replaceChildren()
})

test('what is typed is the body, with one blank line between blocks and a line end for each break', async () => {
  // The dash and space start a list, Enter on the empty third item leaves it, and Shift with Enter
  // breaks the line within a paragraph.
  await userEvent.keyboard('Hello{Enter}- one{Enter}two{Enter}{Enter}a{Shift>}{Enter}{/Shift}b')
  expect(compose().draft?.text).toBe('Hello\n\n- one\n- two\n\na\nb')
  expect(html()).toBe('<p>Hello</p><ul><li><p>one</p></li><li><p>two</p></li></ul><p>a<br>b</p>')
})

// No empty paragraph may follow the quote in the html that goes into the draft.
test('a body that ends with a list or a quote ends there', async () => {
  await userEvent.keyboard('> quoted')
  expect(html()).toBe('<blockquote><p>quoted</p></blockquote>')
})

test('a list takes no second dash or number from who types them again', async () => {
  // In the bullet list the second dash is dropped, while '2 kg' and '31.' are content and stay. In
  // the numbered list the typed '2.' is dropped, because the item has that number already.
  await userEvent.keyboard('- milk{Enter}- 2 kg potatoes{Enter}31. Dec{Enter}{Enter}1. one{Enter}2. two')
  expect(compose().draft?.text).toBe('- milk\n- 2 kg potatoes\n- 31. Dec\n\n1. one\n2. two')
})

test('the keys that attach a file select nothing, with Caps Lock on either', async () => {
  await userEvent.keyboard('Hello')
  // Caps Lock together with Shift gives a lower-case 'a' while shiftKey is true. The event is
  // built by hand to get that pair. Had it selected all, the selection would span 'Hello' and not
  // be empty.
  const keys = { key: 'a', code: 'KeyA', ctrlKey: true, shiftKey: true, bubbles: true, cancelable: true }
  editor.view.dom.dispatchEvent(new KeyboardEvent('keydown', keys))
  expect(editor.state.selection.empty).toBe(true)
})

test('sums, names and dates stay as they are written', async () => {
  // These lines hold signs that could be taken for lists, emphasis, strikethrough or code.
  const lines = ['40 * 12 * 2 = 960', '+ 100 for _the_ gift', '31. December', '5. January', '2 **3** ~~4~~ `5`']
  await userEvent.keyboard(lines.join('{Enter}'))
  expect(compose().draft?.text).toBe(lines.join('\n\n'))
  await userEvent.keyboard('{Enter}')
  const data = new DataTransfer()
  data.setData('text/plain', lines.join('\n'))
  paste(data)
  // Typed lines are paragraphs of their own, with a blank line between them. The pasted ones are
  // parted by single line ends, so they stay together as one block.
  expect(compose().draft?.text).toBe([...lines, lines.join('\n')].join('\n\n'))
})

// The cursor has to land in a paragraph after the table, or 'Regards' would end up in a cell. The
// empty case covers a table that is the first thing in the body.
test.each(['', 'We need:'])('who has pasted a table below "%s" writes on below it', async (before) => {
  const data = new DataTransfer()
  data.setData('text/html', '<table><tr><td>Apples</td></tr></table>')
  if (before) await userEvent.keyboard(`${before}{Enter}`)
  paste(data)
  await userEvent.keyboard('Regards')
  expect(compose().draft?.text).toBe([before, 'Apples', 'Regards'].filter(Boolean).join('\n\n'))
  expect(html()).toMatch(/<\/table><p>Regards<\/p>$/)
})

// Each case gives a name, the copied html and the text that may remain. Cells are joined by a bar
// and rows by a line end, so the first becomes 'Price | 12' and '9', without the hidden 5. The
// last loses both the mark inside the sentence and the list of comments after it.
test.each([
  [
    'the hidden rows of a sheet',
    "<table><tr><td rowspan=2>Price</td><td>12</td></tr><tr height=0 style='display:none'><td>5</td></tr><tr><td>9</td></tr></table>",
    'Price | 12\n9'
  ],
  [
    'the note on a cell',
    '<table><tr><td><a class="comment-indicator"></a><comment>Dear</comment>12</td></tr></table>',
    '12'
  ],
  [
    'the comments on a text',
    `<p>12 <span class=MsoCommentReference><a class=msocomanchor href="#_msocom_1">[AB1]</a><span
      style='mso-special-character:comment'>&nbsp;</span>euros</span>.</p><div style='mso-element:comment-list'><div
      style='mso-element:comment'><p class=MsoCommentText>Too dear?</p></div></div>`,
    '12 euros.'
  ]
])('%s stay where they were copied', (_what, copied, text) => {
  const data = new DataTransfer()
  data.setData('text/html', copied)
  paste(data)
  expect(compose().draft?.text).toBe(text)
})

test('what a browser copies is pasted, whatever its page had hidden on wider screens', async () => {
  // 'Two' is hidden by its own style but shown by the stylesheet, whose rule is marked important,
  // so the user sees it and it must be pasted. 'Three' is really hidden and must not be.
  document.body.insertAdjacentHTML(
    'beforeend',
    '<style>.narrow { display: block !important }</style><div id="page"><p>One</p><p class="narrow" style="display:none">Two</p><p style="display:none">Three</p></div>'
  )
  getSelection()?.selectAllChildren(document.querySelector('#page') as Element)
  await userEvent.copy()
  // Selecting the page's content moved the selection out of the editor, so focus is put back
  // before pasting.
  editor.view.focus()
  await userEvent.paste()
  expect(compose().draft?.text).toBe('One\n\nTwo')
})

test.each(['Control', 'Meta'])('%s with Enter sends and writes nothing', async (modifier) => {
  await userEvent.keyboard(`Hi{${modifier}>}{Enter}{/${modifier}}`)
  expect(submit).toHaveBeenCalledOnce()
  expect(compose().draft?.text).toBe('Hi')
  // The mock outlives the test. Without this the second modifier would find two calls.
  submit.mockClear()
})

test('pasted lines and paragraphs stay what they are, and look like the text around them', async () => {
  // Bold is switched on before 'Mr', so the pasted text has to take it on as well.
  await userEvent.keyboard('To {Control>}b{/Control}Mr ')
  const data = new DataTransfer()
  // One line end becomes a break within the paragraph, and a blank line starts a new one.
  data.setData('text/plain', 'Lee\r\n7 High St\r\n\r\nHello')
  paste(data)
  expect(html()).toBe('<p>To <strong>Mr Lee<br>7 High St</strong></p><p><strong>Hello</strong></p>')
})

test('pasted files are attached; copied text is text, even with a picture of itself', async () => {
  const data = new DataTransfer()
  data.items.add(new File(['x'], 'picture.png', { type: 'image/png' }))
  paste(data)
  await expect.poll(() => compose().draft?.attachments).toMatchObject([{ filename: 'picture.png' }])
  expect(compose().draft?.text).toBe('')
  // The same clipboard now holds the picture and a text. The text wins, and the attachments still
  // number one.
  data.setData('text/plain', 'a cell')
  paste(data)
  expect(compose().draft).toMatchObject({ text: 'a cell', attachments: [{ filename: 'picture.png' }] })
})

test('undoing never reaches the text of another draft, nor behind a body that was loaded', async () => {
  await userEvent.keyboard('secret')
  // Opening another draft has to cut off the history, or undo would bring 'secret' into it.
  open('<p>Next</p>', 'Next')
  await userEvent.keyboard('{Control>}z{/Control}')
  expect(editor.getText()).toBe('Next')

  // The typed mark makes a step that could be undone. After the body is replaced from outside,
  // undo must not go back to it.
  editor.commands.focus('end')
  await userEvent.keyboard('!')
  compose().replaceBody('<p>From elsewhere</p>', 'From elsewhere')
  await userEvent.keyboard('{Control>}z{/Control}')
  expect(editor.getText()).toBe('From elsewhere')
  expect(compose().draft?.text).toBe('From elsewhere')
})

test('loading a body is no change of it', () => {
  // The saved text differs from the html on purpose. If loading counted as an edit, the text would
  // be overwritten with what the editor makes of the html. The two spaces must survive as well.
  open('<p>a  b</p><ul><li><p>c</p></li></ul>', 'as it was saved')
  expect(plain(editor.getHTML())).toBe('<p>a  b</p><ul><li><p>c</p></li></ul>')
  expect(compose().draft?.text).toBe('as it was saved')
})

test('nobody types while the AI writes or the message is on its way', async () => {
  // While the AI writes, the keyboard is shut out but replaceBody still gets through. Focus stays
  // in the editor, so that typing can go on afterwards without a click.
  compose().setAi({ status: 'streaming', requestId: 'r', before: { html: '', text: '' } })
  compose().replaceBody('<p>Dear</p>', 'Dear')
  await userEvent.keyboard('x')
  expect(compose().draft?.text).toBe('Dear')
  expect(document.activeElement).toBe(editor.view.dom)

  compose().setAi({ status: 'idle' })
  await userEvent.keyboard(' Ann')
  expect(compose().draft?.text).toBe('Dear Ann')

  startSending()
  await userEvent.keyboard('x')
  expect(editor.getText()).toBe('Dear Ann')
})

test('a signature is added once, below the text or below an empty line to write on', async () => {
  // In an empty body the signature goes below an empty line that takes the cursor, so 'Bye' lands
  // above it.
  insertSignature(editor, 'Ann Lee\nAcme')
  await expect.poll(() => editor.isFocused).toBe(true)
  await userEvent.keyboard('Bye')
  expect(html()).toBe('<p>Bye</p><p>Ann Lee<br>Acme</p>')
  // Differs from the signature in place only in its spacing and line ends, so it counts as the
  // same and isn't added again.
  insertSignature(editor, 'Ann  Lee\n\nAcme')
  expect(html()).toBe('<p>Bye</p><p>Ann Lee<br>Acme</p>')

  // The same words at the top are no signature, because more text follows them. One is added at
  // the end, and a single undo takes it away.
  open('<p>Ann Lee</p><p>writes</p>')
  insertSignature(editor, 'Ann Lee')
  expect(html()).toBe('<p>Ann Lee</p><p>writes</p><p>Ann Lee</p>')
  editor.commands.undo()
  expect(html()).toBe('<p>Ann Lee</p><p>writes</p>')
})

// The old signature is found only at the end of the body, whether it is one paragraph, several, or
// the last lines of a longer one, and empty paragraphs after it don't matter. With a postscript
// below it or inside a sentence it is left alone. Without a new signature the old one is just
// removed, and a body that held nothing else keeps one empty paragraph.
test.each([
  ['<p>Hi</p><p>Ann<br>Head of Sales</p>', 'Annie', '<p>Hi</p><p>Annie</p>'],
  ['<p>Hi</p><p>Ann</p><p>Head of Sales</p><p></p>', undefined, '<p>Hi</p>'],
  ['<p>Hi<br>Ann<br>Head of Sales</p>', 'Annie', '<p>Hi</p><p>Annie</p>'],
  ['<p></p><p>Ann<br>Head of Sales</p>', 'Annie', '<p></p><p>Annie</p>'],
  ['<p>Ann<br>Head of Sales</p>', undefined, '<p></p>'],
  ['<p>Ann<br>Head of Sales</p><p>PS</p>', 'Annie', '<p>Ann<br>Head of Sales</p><p>PS</p>'],
  ['<p>They made Ann Head of Sales</p>', 'Annie', '<p>They made Ann Head of Sales</p>']
])('%s, sent from an account that signs %s', (body, signature, expected) => {
  open(body)
  replaceSignature(editor, 'Ann\nHead of Sales', signature)
  expect(html()).toBe(expected)
})
