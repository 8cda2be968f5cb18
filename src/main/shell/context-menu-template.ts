/*
 * Turns the facts of a right-click into an Electron menu template. `contextMenuTemplate` asks four
 * helpers for one group each, in the order spelling, editing, link, image; a helper answers an
 * empty list when its group does not apply. What remains is joined with separators. Nothing is
 * shown or changed here: custom entries call back into `ContextMenuActions` when clicked, and the
 * editing entries are left to Electron's roles.
 */
import type { ContextMenuParams, MenuItemConstructorOptions } from 'electron'

type Item = MenuItemConstructorOptions

/**
 * Compared with the protocol of a parsed URL, which is in lower case and keeps its colon.
 */
const LINK_PROTOCOLS: readonly string[] = ['http:', 'https:', 'mailto:']
const SAVABLE_IMAGE_PROTOCOLS: readonly string[] = ['http:', 'https:', 'data:', 'blob:']

/** What was clicked. */
export type ContextMenuFacts = Pick<
  ContextMenuParams,
  | 'isEditable'
  | 'misspelledWord'
  | 'dictionarySuggestions'
  | 'selectionText'
  | 'linkURL'
  | 'mediaType'
  | 'srcURL'
  | 'x'
  | 'y'
> & {
  readonly editFlags: Pick<ContextMenuParams['editFlags'], 'canCut' | 'canCopy' | 'canPaste' | 'canSelectAll'>
}

export interface ContextMenuActions {
  readonly replaceMisspelling: (word: string) => void
  readonly addToDictionary: (word: string) => void
  readonly openLink: (url: string) => void
  readonly copyText: (text: string) => void
  readonly copyImageAt: (x: number, y: number) => void
  readonly saveImage: (url: string) => void
}

/** The menu for a right-click; empty where there is nothing to offer. */
export function contextMenuTemplate(facts: ContextMenuFacts, actions: ContextMenuActions): Item[] {
  const groups = [
    spellingItems(facts, actions),
    editItems(facts),
    linkItems(facts, actions),
    imageItems(facts, actions)
  ]
  // Empty groups go first, so that index 0 is the first group actually shown. Otherwise a menu
  // with nothing but link entries would begin with a separator.
  return groups
    .filter((group) => group.length > 0)
    .flatMap((group, index) => (index === 0 ? group : [{ type: 'separator' }, ...group]))
}

function spellingItems(facts: ContextMenuFacts, actions: ContextMenuActions): Item[] {
  const { isEditable, misspelledWord, dictionarySuggestions } = facts
  if (!isEditable || !misspelledWord) return []
  const guesses = dictionarySuggestions.map((word) => ({ label: word, click: () => actions.replaceMisspelling(word) }))
  // Without guesses a disabled line takes their place, and the word can still be added to the
  // dictionary.
  return [
    ...(guesses.length > 0 ? guesses : [{ label: 'No Guesses Found', enabled: false }]),
    { label: 'Add to Dictionary', click: () => actions.addToDictionary(misspelledWord) }
  ]
}

function editItems({ isEditable, selectionText, editFlags }: ContextMenuFacts): Item[] {
  // Outside a field only copying makes sense, and a selection of mere blanks such as `' \n'` does
  // not count.
  if (!isEditable) return editFlags.canCopy && selectionText.trim() !== '' ? [{ role: 'copy' }] : []
  // In a field all four entries stay and are greyed out by their flags, so the menu keeps its
  // shape.
  return [
    { role: 'cut', enabled: editFlags.canCut },
    { role: 'copy', enabled: editFlags.canCopy },
    { role: 'paste', enabled: editFlags.canPaste },
    { role: 'selectAll', enabled: editFlags.canSelectAll }
  ]
}

function linkItems({ linkURL }: ContextMenuFacts, actions: ContextMenuActions): Item[] {
  if (!hasProtocol(linkURL, LINK_PROTOCOLS)) return []
  return [
    { label: 'Open Link', click: () => actions.openLink(linkURL) },
    { label: 'Copy Link', click: () => actions.copyText(linkURL) }
  ]
}

function imageItems({ mediaType, srcURL, x, y }: ContextMenuFacts, actions: ContextMenuActions): Item[] {
  if (mediaType !== 'image' || !srcURL) return []
  // Copying goes by the position of the click, not by the address, so it is offered even for
  // images whose protocol rules out saving.
  const copy: Item = { label: 'Copy Image', click: () => actions.copyImageAt(x, y) }
  if (!hasProtocol(srcURL, SAVABLE_IMAGE_PROTOCOLS)) return [copy]
  return [copy, { label: 'Save Image…', click: () => actions.saveImage(srcURL) }]
}

function hasProtocol(address: string, protocols: readonly string[]): boolean {
  // `URL.parse` answers null for an address it cannot read, which then matches no protocol.
  const protocol = URL.parse(address)?.protocol
  return protocol !== undefined && protocols.includes(protocol)
}
