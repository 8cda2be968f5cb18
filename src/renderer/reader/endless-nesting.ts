/** No mail that anyone wrote gets near this; the browser keeps only the first 512 levels anyway. */
const MAX_OPEN_ELEMENTS = 5000

/** Elements that have no end, or that end without a tag. */
const UNENDING =
  'a area base br button col colgroup dd dt h1 h2 h3 h4 h5 h6 hr img input li link meta nobr option p source tbody td tfoot th thead tr wbr'
const WITHOUT_END = new Set(UNENDING.split(' '))

/**
 * Whether a mail opens thousands of elements that it never closes. The browser's parser looks through all open
 * elements for each new one, so that two megabytes of them would hold the window up for minutes.
 */
export function nestsEndlessly(html: string): boolean {
  if (html.length < MAX_OPEN_ELEMENTS) return false
  let open = 0
  for (const [, end, name = ''] of html.matchAll(/<(\/?)([a-z][^\s/>]*)/gi)) {
    if (WITHOUT_END.has(name.toLowerCase())) continue
    open = end ? Math.max(0, open - 1) : open + 1
    if (open > MAX_OPEN_ELEMENTS) return true
  }
  return false
}
