import { fitToReader } from './fit-to-reader.ts'

const MIN_HEIGHT = 60
/** What is higher scrolls by itself, or nobody would ever reach the answers below it. */
const MAX_HEIGHT = 2_000_000
/** How often in a row the frame follows a mail that only grew because the frame did. */
const MAX_ANSWERS = 3

export interface FrameHeight {
  /** Measures at once, after something about the mail itself has changed. */
  measure(): void
  stop(): void
}

/**
 * Keeps a frame as high as the mail in it, so that the reader scrolls and not the mail. A mail that sizes
 * itself by its window would grow with the frame for ever; it is followed for a few steps only.
 */
export function keepFrameHeight(frame: HTMLIFrameElement, document: Document): FrameHeight {
  let answers = 0
  let width = frame.clientWidth
  let request = 0
  let imageRequest = 0

  const resize = (height: number) => {
    if (height !== frame.clientHeight) frame.style.height = `${height}px`
  }
  const follow = () => {
    const content = contentHeight(document)
    const height = Math.min(content, MAX_HEIGHT)
    if (height > frame.clientHeight) answers++
    else if (height === frame.clientHeight) answers = 0
    const makesRoom = answers <= MAX_ANSWERS || height < frame.clientHeight
    // What the frame no longer makes room for can still be scrolled to.
    showScrollBar(document, !makesRoom || content > height)
    if (makesRoom) resize(height)
  }
  const measure = () => {
    if (frame.clientWidth === 0) return
    answers = 0
    showScrollBar(document, false)
    const content = contentHeight(document)
    showScrollBar(document, content > MAX_HEIGHT)
    resize(Math.min(content, MAX_HEIGHT))
  }
  // One measurement for each animation frame, however much has changed in it.
  const onResize = () => {
    cancelAnimationFrame(request)
    request = requestAnimationFrame(() => {
      // A frame that isn't shown lays nothing out; it comes back as it went.
      if (frame.clientWidth === 0) return
      if (frame.clientWidth === width) return follow()
      width = frame.clientWidth
      measure()
    })
  }
  // Each document lays itself out: one observer for both would always find something left to tell.
  const outside = new ResizeObserver(onResize)
  outside.observe(frame)
  const inside = new (document.defaultView ?? window).ResizeObserver(onResize)
  inside.observe(document.body)
  inside.observe(document.documentElement)
  // Images that arrive or fail change the height without telling anyone else. A mail can have thousands.
  const onImage = () => {
    cancelAnimationFrame(imageRequest)
    imageRequest = requestAnimationFrame(measure)
  }
  document.addEventListener('load', onImage, true)
  document.addEventListener('error', onImage, true)
  measure()

  return {
    measure,
    stop() {
      outside.disconnect()
      inside.disconnect()
      cancelAnimationFrame(request)
      cancelAnimationFrame(imageRequest)
      document.removeEventListener('load', onImage, true)
      document.removeEventListener('error', onImage, true)
    }
  }
}

/** Beside a mail that the frame makes room for, a bar would make it narrower, and so higher than that room. */
function showScrollBar({ documentElement }: Document, shown: boolean): void {
  documentElement.style.overflowY = shown ? 'auto' : 'hidden'
}

function contentHeight(document: Document): number {
  fitToReader(document)
  const { documentElement: root, body, defaultView } = document
  const height = Math.max(root.getBoundingClientRect().height, body.scrollHeight)
  // A mail that stays wider than the reader scrolls sideways, and the bar for that takes room below it.
  const scrollBar = defaultView ? defaultView.innerHeight - root.clientHeight : 0
  return Math.max(MIN_HEIGHT, Math.ceil(height) + scrollBar)
}
