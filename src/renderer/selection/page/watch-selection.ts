import { isTyping } from '../../kit/is-typing.ts'
import { useSelectionDocuments } from '../../state/selection-documents.ts'
import { type PageSelection, readPageSelection, sameSelection } from './page-selection.ts'

/** A selection that is made with the keys is read once it has rested so long. */
const SETTLE_MS = 150

export interface SelectionWatch {
  /** Forgets the selection; the text stays selected. */
  clear(): void
  stop(): void
}

interface Watcher {
  /** What happens in the toolbar changes no selection. */
  toolbar(): Element | null
  onChange(selection: PageSelection | null): void
  /** Hears every key while there is a selection, before anyone else does. */
  onKey(event: KeyboardEvent): void
}

/** Follows what the user selects in the page and in the mails that it shows. */
export function watchSelection({ toolbar, onChange, onKey }: Watcher): SelectionWatch {
  let current: PageSelection | null = null
  let pendingRead: ReturnType<typeof setTimeout> | undefined
  /** One for all documents: a mail's frame repeats presses to the page, but not releases. */
  let dragging = false
  /** Tab and shortcuts select the text of the field that they lead to. That is no selection of the user's. */
  let justEntered = false
  const listening = new Map<Document, AbortController>()

  const documents = () => [document, ...useSelectionDocuments.getState().documents]
  const inToolbar = (target: EventTarget | null | undefined) => toolbar()?.contains(target as Node | null) ?? false

  const dropIfGone = () => {
    const node = current?.anchorStart.node
    if (node && !documents().some((each) => each.contains(node))) set(null)
  }
  const removals = new MutationObserver(dropIfGone)

  const set = (selection: PageSelection | null) => {
    if (sameSelection(current, selection)) return
    current = selection
    if (selection) removals.observe(document.body, { childList: true, subtree: true })
    else removals.disconnect()
    onChange(selection)
  }
  const clear = () => {
    clearTimeout(pendingRead)
    set(null)
  }

  const read = (watched: Document, byEntering: boolean) => {
    if (!documents().includes(watched)) return
    if (inToolbar(watched.getSelection()?.anchorNode) || inToolbar(watched.activeElement)) return
    const found = readPageSelection(watched)
    const selection = found && 'control' in found && byEntering && !sameSelection(found, current) ? null : found
    if (selection || current?.anchorStart.node.ownerDocument === watched) set(selection)
  }
  const readAfter = (delay: number, watched: Document) => {
    clearTimeout(pendingRead)
    pendingRead = setTimeout(read, delay, watched, justEntered)
  }

  const listenTo = (watched: Document) => {
    const controller = new AbortController()
    listening.set(watched, controller)
    const options = { capture: true, signal: controller.signal }
    // On the window: dialogs hear Escape on the document, and would close.
    const on = <Type extends keyof WindowEventMap>(type: Type, listener: (event: WindowEventMap[Type]) => void) =>
      watched.defaultView?.addEventListener(type, listener, options)
    const changed = () => dragging || readAfter(SETTLE_MS, watched)
    const released = ({ target }: Event) => {
      dragging = false
      justEntered = false
      if (!inToolbar(target)) readAfter(0, watched)
    }
    on('pointerdown', ({ target }) => {
      dragging = true
      clearTimeout(pendingRead)
      if (!inToolbar(target)) set(null)
    })
    on('pointerup', released)
    on('focusin', ({ target }) => {
      justEntered = true
      // A mail's text stays selected while a letter is begun by key. Tab and Escape are meant for that letter now. Whoever
      // comes back to a field whose own text is selected still has its tools.
      if (!inToolbar(target) && target !== current?.anchorStart.node && isTyping(target)) clear()
    })
    on('keydown', (event) => {
      // No release is heard after a press that opened the system's menu or began to drag something.
      dragging = false
      justEntered = false
      if (current) onKey(event)
    })
    on('select', changed)
    on('input', changed)
    watched.addEventListener('selectionchange', changed, options)
  }
  // The page's listeners stay in their place, ahead of those that come later.
  const listenOnlyTo = (wanted: readonly Document[]) => {
    for (const [watched, controller] of listening) {
      if (wanted.includes(watched)) continue
      controller.abort()
      listening.delete(watched)
    }
    for (const watched of wanted) if (!listening.has(watched)) listenTo(watched)
    dropIfGone()
  }

  listenOnlyTo(documents())
  const stopFollowing = useSelectionDocuments.subscribe(() => listenOnlyTo(documents()))
  return {
    clear,
    stop() {
      stopFollowing()
      listenOnlyTo([])
      clear()
    }
  }
}
