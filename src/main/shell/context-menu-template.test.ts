/*
 * Checks which entries a right-click offers and in what order. Each case lays a few facts over
 * `NOTHING` and compares the resulting menu as a list of short names: a label or else a role, `-`
 * for a separator, and parentheses around what is disabled.
 */
import { expect, test, vi } from 'vitest'
import { type ContextMenuFacts, contextMenuTemplate } from './context-menu-template.ts'

/**
 * Copying is allowed even here, so the empty menu for plain text shows that a selection is needed
 * too. Pasting is off to let a disabled entry appear in `EDIT`.
 */
const NOTHING: ContextMenuFacts = {
  isEditable: false,
  misspelledWord: '',
  dictionarySuggestions: [],
  selectionText: '',
  linkURL: '',
  mediaType: 'none',
  srcURL: '',
  x: 0,
  y: 0,
  editFlags: { canCut: true, canCopy: true, canPaste: false, canSelectAll: true }
}

const image = (srcURL: string) => ({ mediaType: 'image', srcURL }) as const
const EDIT = ['cut', 'copy', '(paste)', 'selectAll']

test.each<[string, Partial<ContextMenuFacts>, readonly string[]]>([
  ['plain text', {}, []],
  ['selected blanks', { selectionText: ' \n' }, []],
  ['selected text', { selectionText: 'word' }, ['copy']],
  ['a text field', { isEditable: true }, EDIT],
  [
    'a misspelled word',
    { isEditable: true, misspelledWord: 'teh', dictionarySuggestions: ['the', 'tea'] },
    ['the', 'tea', 'Add to Dictionary', '-', ...EDIT]
  ],
  [
    'an unknown word',
    { isEditable: true, misspelledWord: 'xyzzy' },
    ['(No Guesses Found)', 'Add to Dictionary', '-', ...EDIT]
  ],
  ['a link', { linkURL: 'mailto:ada@example.com' }, ['Open Link', 'Copy Link']],
  ['a link to elsewhere', { linkURL: 'javascript:alert(1)' }, []],
  [
    'a linked image',
    { linkURL: 'https://example.com/', ...image('blob:null/1') },
    ['Open Link', 'Copy Link', '-', 'Copy Image', 'Save Image…']
  ],
  ['a proxied image', image('mail-media://image/aHR0cA'), ['Copy Image']]
])('a right-click on %s', (_what, facts, expected) => {
  // Answers every property with a fresh mock, so the actions need not be listed; no entry is
  // clicked here.
  const actions = new Proxy({} as never, { get: () => vi.fn() })
  const labels = contextMenuTemplate({ ...NOTHING, ...facts }, actions).map(({ label, role, type, enabled }) => {
    const name = type === 'separator' ? '-' : (label ?? role)
    // Entries that leave `enabled` out are enabled, hence the comparison with false itself.
    return enabled === false ? `(${name})` : name
  })
  expect(labels).toEqual(expected)
})
