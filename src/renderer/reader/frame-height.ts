import { fitToReader } from './fit-to-reader.ts'

const MIN_HEIGHT = 60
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

  const follow = () => {
    const height = contentHeight(document)
    if (height === frame.clientHeight) {
      answers = 0
    } else if (answers < MAX_ANSWERS || height < frame.clientHeight) {
      if (height > frame.clientHeight) answers++
      frame.style.height = `${height}px`
    }
  }
  const measure = () => {
    if (frame.clientWidth === 0) return
    answers = 0
    const height = contentHeight(document)
    if (height !== frame.clientHeight) frame.style.height = `${height}px`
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
  // Images that arrive or fail change the height without telling anyone else.
  document.addEventListener('load', measure, true)
  document.addEventListener('error', measure, true)
  measure()

  return {
    measure,
    stop() {
      outside.disconnect()
      inside.disconnect()
      cancelAnimationFrame(request)
      document.removeEventListener('load', measure, true)
      document.removeEventListener('error', measure, true)
    }
  }
}

function contentHeight(document: Document): number {
  fitToReader(document)
  const height = Math.max(document.documentElement.getBoundingClientRect().height, document.body.scrollHeight)
  return Math.max(MIN_HEIGHT, Math.ceil(height))
}
