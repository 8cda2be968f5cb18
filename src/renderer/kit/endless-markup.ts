// No mail that anyone wrote gets near these limits. The browser keeps only the first 512 levels anyway.
const MAX_OPEN_ELEMENTS = 5000
/** Of one tag, its quoted values aside. */
const MAX_TAG_CHARS = 20_000

/** Elements that have no end, or that end without a tag. */
const UNENDING =
  'a area base br button col colgroup dd dt h1 h2 h3 h4 h5 h6 hr img input li link meta nobr option p source tbody td tfoot th thead tr wbr'
const WITHOUT_END = new Set(UNENDING.split(' '))

/** Whether a mail is made to hold up the window while its HTML is read. */
export function isEndlessMarkup(html: string): boolean {
  return nestsEndlessly(html) || hasEndlessTag(html)
}

/** The sanitiser looks through all attributes of an element for each one that it takes out. */
function hasEndlessTag(html: string): boolean {
  if (html.length < MAX_TAG_CHARS) return false
  for (const [tag] of html.matchAll(/<[a-z](?:[^<>"']+|"[^"]*"|'[^']*')*/gi)) {
    if (tag.length > MAX_TAG_CHARS && tag.replace(/"[^"]*"|'[^']*'/g, '').length > MAX_TAG_CHARS) return true
  }
  return false
}

/**
 * Whether a mail opens thousands of elements that it never closes. The browser's parser looks through all open
 * elements for each new one, so that two megabytes of them would hold the window up for minutes.
 */
function nestsEndlessly(html: string): boolean {
  if (html.length < MAX_OPEN_ELEMENTS) return false
  let open = 0
  for (const [, end, name = ''] of html.matchAll(/<(\/?)([a-z][^\s/>]*)/gi)) {
    if (WITHOUT_END.has(name.toLowerCase())) continue
    open = end ? Math.max(0, open - 1) : open + 1
    if (open > MAX_OPEN_ELEMENTS) return true
  }
  return false
}
