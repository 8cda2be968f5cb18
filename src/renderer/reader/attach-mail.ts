import { getBridge } from '../state/bridge.ts'
import { useTheme } from '../state/theme.ts'
import { retryFailedHttpImages } from './failed-images.ts'
import { forwardKeydown } from './forward-keys.ts'
import { parsedDocument, whenFrameParsed } from './frame-document.ts'
import { type FrameHeight, keepFrameHeight } from './frame-height.ts'
import { openLink } from './open-link.ts'
import { markedAs, toggleQuotes } from './quote-toggle.ts'
import { registerSelectionDocument } from './selection-documents.ts'

/** What each document was built from. After a new text the frame shows the old document for a while. */
const sources = new WeakMap<Document, string>()

/** Serves the mail in a frame from outside, as nothing can run inside. Returns how to stop. */
export function attachMail(frame: HTMLIFrameElement, source: string, allowRemoteImages: boolean): () => void {
  let attached: Document | null = null
  let detach = () => {}

  const attach = (document: Document) => {
    if (document === attached) return
    detach()
    attached = document
    sources.set(document, source)
    detach = serveDocument(frame, document, allowRemoteImages)
  }
  const isCurrent = (document: Document) => (sources.get(document) ?? source) === source
  const stopWaiting = whenFrameParsed(frame, isCurrent, attach)
  const onLoad = () => {
    const document = parsedDocument(frame, () => true)
    if (document) attach(document)
  }
  frame.addEventListener('load', onLoad)

  return () => {
    stopWaiting()
    frame.removeEventListener('load', onLoad)
    detach()
  }
}

function serveDocument(frame: HTMLIFrameElement, document: Document, allowRemoteImages: boolean): () => void {
  const showTheme = () => {
    document.documentElement.dataset.theme = useTheme.getState().theme
  }
  showTheme()
  const height = keepFrameHeight(frame, document)
  const onClick = (event: MouseEvent) => handleClick(event, document, height)
  const onKeyDown = (event: KeyboardEvent) => forwardKeydown(frame, event)
  document.addEventListener('click', onClick)
  document.addEventListener('auxclick', onClick)
  document.addEventListener('keydown', onKeyDown)
  const stops = [
    height.stop,
    useTheme.subscribe(showTheme),
    registerSelectionDocument(document),
    // Only the desktop has a main process that can fetch them.
    allowRemoteImages && getBridge().system.desktop ? retryFailedHttpImages(document) : () => {}
  ]
  return () => {
    document.removeEventListener('click', onClick)
    document.removeEventListener('auxclick', onClick)
    document.removeEventListener('keydown', onKeyDown)
    for (const stop of stops) stop()
  }
}

function handleClick(event: MouseEvent, document: Document, height: FrameHeight): void {
  // Nodes of the frame are no instances of this window's classes.
  const target = event.target as Element | null
  if (target?.nodeType !== Node.ELEMENT_NODE) return
  if (target.closest(markedAs('quote-toggle'))) {
    if (event.type !== 'click') return
    toggleQuotes(document)
    height.measure()
    return
  }
  const address = linkAddress(target)
  if (address === null) return
  event.preventDefault()
  if (event.type === 'click' || event.button === 1) openLink(address)
}

/** Links stand in text, in the areas of an image map and in drawings. */
function linkAddress(target: Element): string | null {
  const link = target.closest('a, area')
  return link?.getAttribute('href') ?? link?.getAttribute('xlink:href') ?? null
}
