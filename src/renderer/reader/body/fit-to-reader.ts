import { FIT_ATTRIBUTE, NARROWED_ATTRIBUTE, SHAPE_PROPERTY, WIDTH_PROPERTY } from './mail-style.ts'

/** Newsletters are made for 600 pixels. A table that is so much wider than the reader holds columns, and scrolls. */
const MAX_SHRINK = 2

/** Marks a mail that is wider than the reader, so that it gives way where it can. Returns whether it is. */
export function fitToReader(document: Document): boolean {
  const root = document.documentElement
  const scrolls = (document.defaultView?.innerWidth ?? root.clientWidth) > root.clientWidth
  // The frame hasn't grown to its content yet, and its scroll bar takes room that the mail will have.
  if (!(scrolls && root.scrollHeight > root.clientHeight + 1)) {
    root.removeAttribute(FIT_ATTRIBUTE)
    for (const element of document.querySelectorAll(`[${NARROWED_ATTRIBUTE}]`)) {
      element.removeAttribute(NARROWED_ATTRIBUTE)
    }
    for (const { style } of document.images) {
      style.removeProperty(WIDTH_PROPERTY)
      style.removeProperty(SHAPE_PROPERTY)
    }
    if (overflows(document)) giveWay(document)
    keepShapes(document)
  }
  return root.hasAttribute(FIT_ATTRIBUTE)
}

function overflows(document: Document): boolean {
  const root = document.documentElement
  if (root.scrollWidth > root.clientWidth + 1) return true
  return Array.from(document.querySelectorAll('table')).some(({ offsetWidth, parentElement }) => {
    const room = parentElement?.clientWidth ?? 0
    return room > 0 && offsetWidth > room + 1
  })
}

function giveWay(document: Document): void {
  const root = document.documentElement
  const room = root.clientWidth
  const images = Array.from(document.images, (image) => ({ image, width: image.offsetWidth }))
  root.setAttribute(FIT_ATTRIBUTE, '')
  const wide = Array.from(document.querySelectorAll('table')).filter(
    (table) => table.offsetWidth > room + 1 && table.offsetWidth <= room * MAX_SHRINK && !hasEqualColumns(table)
  )
  for (const table of wide) table.setAttribute(NARROWED_ATTRIBUTE, '')
  for (const { image, width } of images) {
    if (width > room / 2) image.style.setProperty(WIDTH_PROPERTY, `${width}px`)
    // Beside a text it would give way first, down to a stamp.
    else if (isInNarrowed(image)) image.setAttribute(NARROWED_ATTRIBUTE, '')
  }
}

function isInNarrowed(image: HTMLImageElement): boolean {
  return image.closest(`table[${NARROWED_ATTRIBUTE}]`) !== null
}

/** Office programs fix both sides of a picture. Where its width gives way, its height has to follow. */
function keepShapes(document: Document): void {
  const shrunk = Array.from(document.images).flatMap((image) => {
    const [width, height] = [statedWidth(image), pixelsOf(image, 'height')]
    return height > 0 && image.offsetWidth > 0 && image.offsetWidth < width - 1 ? [{ image, width, height }] : []
  })
  for (const { image, width, height } of shrunk) image.style.setProperty(SHAPE_PROPERTY, `${width} / ${height}`)
}

function statedWidth(image: HTMLImageElement): number {
  const width = pixelsOf(image, 'width')
  return Math.min(width, pixelsOf(image, 'max-width') || width)
}

function pixelsOf({ attributeStyleMap }: HTMLElement, side: 'width' | 'height' | 'max-width'): number {
  try {
    return (attributeStyleMap.get(side) as CSSNumericValue | undefined)?.to('px').value ?? 0
  } catch {
    // "auto", or a share of something else.
    return 0
  }
}

/** They take no heed of their words, which would break at every letter. */
function hasEqualColumns(table: HTMLTableElement): boolean {
  return table.ownerDocument.defaultView?.getComputedStyle(table).tableLayout === 'fixed'
}
