/** Of one tag, its quoted values aside. No mail that anyone wrote gets near these limits. */
const MAX_TAG_CHARS = 20_000
/** What the browser may have to look through while it reads a mail: about a second's work. */
const MAX_EFFORT = 5_000_000

const names = (list: string): ReadonlySet<string> => new Set(list.split(' '))
/** Elements that have no end, or that end without a tag. */
const WITHOUT_END = names(
  'a area base br button col colgroup dd dt h1 h2 h3 h4 h5 h6 hr img input li link meta nobr option p source tbody td tfoot th thead tr wbr'
)
/** Left open, they are opened anew in each block that follows, up to three of the same. */
const STYLES = names('b big code em font i s small strike strong tt u')
const MAX_SAME_STYLES = 3

const COMMENT_OR_TAG = /<!--(?:-?>|[\s\S]*?(?:--!?>|$))|<(\/?)([a-z][^\s/>]*)[^<>]*/gi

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
 * Whether a mail opens elements that it never closes, and many more after them. The browser's parser looks through
 * all open elements for each new one, and for each open style through all others: ten kilobytes can take it minutes.
 */
function nestsEndlessly(html: string): boolean {
  const open = new Map<string, number>()
  const styles: string[] = []
  let depth = 0
  let effort = 0
  for (const [tag, end, written = ''] of html.matchAll(COMMENT_OR_TAG)) {
    const name = written.toLowerCase()
    const count = open.get(name) ?? 0
    if (end) {
      // The end of what isn't open ends nothing.
      if (count === 0) continue
      open.set(name, count - 1)
      depth--
      const place = styles.findLastIndex((style) => style.startsWith(`${name} `))
      if (place !== -1) styles.splice(place, 1)
      continue
    }
    effort += depth / 8 + styles.length ** 2
    if (effort > MAX_EFFORT) return true
    if (name === '' || WITHOUT_END.has(name)) continue
    open.set(name, count + 1)
    depth++
    if (!STYLES.has(name)) continue
    const style = `${name} ${tag}`
    if (styles.filter((each) => each === style).length < MAX_SAME_STYLES) styles.push(style)
  }
  return false
}
