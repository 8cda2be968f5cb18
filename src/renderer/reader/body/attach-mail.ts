import { openLink } from '../../mail-actions/open-link.ts'
import { getBridge } from '../../state/bridge.ts'
import { registerSelectionDocument } from '../../state/selection-documents.ts'
import { useTheme } from '../../state/theme.ts'
import { markAbsentImages } from './absent-images.ts'
import { planDarkTheme } from './dark-theme.ts'
import { retryFailedHttpImages } from './failed-images.ts'
import { forwardKeydown } from './forward-keys.ts'
import { parsedDocument, whenFrameParsed } from './frame-document.ts'
import { markFrameFocus } from './frame-focus.ts'
import { type FrameHeight, keepFrameHeight } from './frame-height.ts'
import { addressOf } from './link-titles.ts'
import { markedAs, toggleQuotes } from './quote-toggle.ts'

const EMBEDDED = /^(?:data|blob):/i
const REMOTE = /^https?:/i

/** What each document was built from. After a new text the frame shows the old document for a while. */
const sources = new WeakMap<Document, string>()

/** Serves the mail in a frame from outside, as nothing can run inside. Returns how to stop. */
export function attachMail(frame: HTMLIFrameElement, source: string, allowRemoteImages: boolean): () => void {
  const listening = new AbortController()
  let attached: Document | null = null
  let detach = () => {}
  let stopWaiting = () => {}

  const isNext = (document: Document) => document !== attached && (sources.get(document) ?? source) === source
  const wait = () => {
    stopWaiting()
    stopWaiting = whenFrameParsed(frame, isNext, attach)
  }
  const attach = (document: Document) => {
    if (document === attached) return
    detach()
    attached = document
    sources.set(document, source)
    detach = serveDocument(frame, document, allowRemoteImages)
    // The document of an earlier text may have come so late that it passed for this one. The right one follows.
    document.defaultView?.addEventListener('pagehide', wait, { signal: listening.signal })
  }
  const onLoad = () => {
    const document = parsedDocument(frame, () => true)
    if (document) attach(document)
  }
  frame.addEventListener('load', onLoad, { signal: listening.signal })
  wait()

  return () => {
    listening.abort()
    stopWaiting()
    detach()
  }
}

function serveDocument(frame: HTMLIFrameElement, document: Document, allowRemoteImages: boolean): () => void {
  const listening = new AbortController()
  const { signal } = listening
  const canLoad = (address: string) => EMBEDDED.test(address) || (allowRemoteImages && REMOTE.test(address))
  let plannedForDark = false
  const showTheme = () => {
    const { theme } = useTheme.getState()
    const { dataset } = document.documentElement
    if (theme === 'dark' && !plannedForDark) {
      plannedForDark = true
      // The plan goes by the mail's own colours. Nothing is painted meanwhile.
      dataset.theme = 'light'
      planDarkTheme(document, canLoad)
    }
    dataset.theme = theme
  }
  showTheme()
  markAbsentImages(document, canLoad, signal)
  const height = keepFrameHeight(frame, document)
  markFrameFocus(frame, document, signal)
  const onClick = (event: MouseEvent) => handleClick(event, document, height)
  document.addEventListener('click', onClick, { signal })
  document.addEventListener('auxclick', onClick, { signal })
  document.addEventListener('keydown', (event) => forwardKeydown(frame, event), { signal })
  // What floats over the window closes at a click beside it, and the mail is beside it.
  const repeat = ({ type }: Event) => frame.dispatchEvent(new PointerEvent(type, { bubbles: true }))
  for (const type of ['pointerdown', 'click']) document.addEventListener(type, repeat, { signal })
  const stops = [
    height.stop,
    useTheme.subscribe(showTheme),
    registerSelectionDocument(document),
    // Only the desktop has a main process that can fetch them.
    allowRemoteImages && getBridge().system.desktop ? retryFailedHttpImages(document) : () => {}
  ]
  return () => {
    listening.abort()
    for (const stop of stops) stop()
  }
}

function handleClick(event: MouseEvent, document: Document, height: FrameHeight): void {
  // Nodes of the frame are no instances of this window's classes.
  const target = event.target as Element | null
  if (target?.nodeType !== Node.ELEMENT_NODE) return
  const toggle = target.closest<HTMLElement>(markedAs('quote-toggle'))
  if (toggle) {
    if (event.type !== 'click') return
    toggleQuotes(document)
    // Whoever reads on with the space bar would fold the quote again. A key's click has no number.
    if (event.detail > 0) toggle.blur()
    height.measure()
    return
  }
  const address = linkAddress(target)
  if (address === null) return
  event.preventDefault()
  // A double click opens it once, and one on what lay over the mail doesn't open it at all.
  if (event.detail > 1) return
  if (event.type === 'click' || event.button === 1) openLink(address)
}

/** Links stand in text, in the areas of an image map and in drawings. */
function linkAddress(target: Element): string | null {
  const link = target.closest('a, area')
  return link && addressOf(link)
}
