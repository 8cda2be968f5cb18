/** The document that a frame shows, once it is parsed and is the one that is wanted. */
export function parsedDocument(frame: HTMLIFrameElement, accepts: (document: Document) => boolean): Document | null {
  const document = frame.contentDocument
  const parsed = document?.URL === 'about:srcdoc' && document.readyState !== 'loading' && document.body !== null
  return parsed && accepts(document) ? document : null
}

/** Calls back with the document before it is first painted, not when its last image has come. */
export function whenFrameParsed(
  frame: HTMLIFrameElement,
  accepts: (document: Document) => boolean,
  onReady: (document: Document) => void
): () => void {
  let request = 0
  const check = () => {
    const document = parsedDocument(frame, accepts)
    if (document) onReady(document)
    else request = requestAnimationFrame(check)
  }
  check()
  return () => cancelAnimationFrame(request)
}
