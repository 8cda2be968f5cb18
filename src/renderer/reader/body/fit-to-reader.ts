import { FIT_ATTRIBUTE, WIDE_ATTRIBUTE } from './mail-style.ts'

/** Newsletters are made for 600 pixels. A table that is so much wider than the reader holds columns, and scrolls. */
const MAX_SHRINK = 2

/** Marks a mail that is wider than the reader, so that it gives way where it can. Returns whether it is. */
export function fitToReader(document: Document): boolean {
  const root = document.documentElement
  const scrolls = (document.defaultView?.innerWidth ?? root.clientWidth) > root.clientWidth
  // The frame hasn't grown to its content yet, and its scroll bar takes room that the mail will have.
  if (!(scrolls && root.scrollHeight > root.clientHeight + 1)) {
    root.removeAttribute(FIT_ATTRIBUTE)
    for (const table of document.querySelectorAll(`[${WIDE_ATTRIBUTE}]`)) table.removeAttribute(WIDE_ATTRIBUTE)
    root.toggleAttribute(FIT_ATTRIBUTE, overflows(document))
    if (root.hasAttribute(FIT_ATTRIBUTE)) narrowTables(document)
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

function narrowTables(document: Document): void {
  const room = document.documentElement.clientWidth
  const wide = Array.from(document.querySelectorAll('table')).filter(
    ({ offsetWidth }) => offsetWidth > room + 1 && offsetWidth <= room * MAX_SHRINK
  )
  for (const table of wide) table.setAttribute(WIDE_ATTRIBUTE, '')
}
