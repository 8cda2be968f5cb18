/*
 * Collects the web links of a mail, from anchors in its HTML and from bare addresses in its plain
 * text, and gives each target one label. The source is cut to size and rid of hidden elements
 * before any anchor is looked for. Anchors then become links, links to the same target are merged,
 * and a long list loses its middle.
 */
import { decodeEntities, htmlToText, isHtmlSource } from '../../../shared/html-to-text.ts'
import type { SummaryLink } from '../../../shared/insight.ts'
import { lookup } from '../../../shared/lookup.ts'
import type { MailBodies } from '../../../shared/mail-text.ts'
import { shortenText, squashWhitespace } from '../../../shared/text.ts'
import { readAttributes, withinBudget, withoutHiddenElements } from '../../../shared/visible-html.ts'
import { bareAddresses, linkKey, MAX_LINK_SCAN_CHARS, withoutPictureData } from '../../../shared/web-links.ts'

const MAX_ANCHORS = 500
const MAX_TAG_CHARS = 4096
const MAX_ANCHOR_CHARS = 2000
const MAX_LABEL_CHARS = 80
const MAX_LINK_CANDIDATES = 30
/** The link to unsubscribe stands at a mail's end. */
const TAIL_CANDIDATES = 5

interface FoundLink {
  readonly url: string
  /** The markup inside the anchor. */
  readonly content: string
}

/** The links that a summary may pick from, in the mail's order. A label may be empty. */
export function extractMailLinks({ html, text = '' }: MailBodies): readonly SummaryLink[] {
  const isHtml = isHtmlSource(text)
  const bare = isHtml ? [] : bareAddresses(text).map((url) => ({ url, content: '' }))
  const found = [...anchorsIn(html ?? (isHtml ? text : '')), ...bare]
  // Groups stand in the order of their first link. A picture and a text with the same target
  // become one entry, which takes the first label that isn't empty.
  const links = [...Map.groupBy(found, ({ url }) => linkKey(url)).values()]
  // Of 40 links, the first 25 and the last 5 stay.
  const kept =
    links.length > MAX_LINK_CANDIDATES
      ? [...links.slice(0, MAX_LINK_CANDIDATES - TAIL_CANDIDATES), ...links.slice(-TAIL_CANDIDATES)]
      : links
  return kept.map((same) => ({
    label: same.reduce((label, { content }) => label || labelOf(content), ''),
    url: same[0]?.url ?? ''
  }))
}

function anchorsIn(source: string): readonly FoundLink[] {
  const html = withoutHiddenElements(withinBudget(withoutPictureData(source).slice(0, MAX_LINK_SCAN_CHARS)))
  // Behind the last closing tag no anchor can end, so no content is searched for there.
  const lastClose = Math.max(html.lastIndexOf('</a'), html.lastIndexOf('</A'))
  const anchors: FoundLink[] = []
  // The closing ">" is optional so that an unfinished tag is matched once up to the end, and then
  // skipped, instead of being scanned again from each "<a" within it.
  for (const { 0: tag, index } of html.matchAll(/<a\s[^>]*>?/gi)) {
    if (!tag.endsWith('>') || tag.length - 1 > MAX_TAG_CHARS) continue
    const url = decodeAddress(attributeOf(tag, 'href')).trim()
    if (!/^https?:\/\/\S+$/i.test(url)) continue
    const end = index + tag.length
    const [content = ''] = end > lastClose ? [] : html.slice(end, end + MAX_ANCHOR_CHARS).split(/<\/a/i, 1)
    // `push` returns the new length.
    if (anchors.push({ url, content }) === MAX_ANCHORS) break
  }
  return anchors
}

function labelOf(content: string): string {
  const label = htmlToText(content) || decodeEntities(attributeOf(/<img[^>]*/i.exec(content)?.[0] ?? '', 'alt'))
  return shortenText(squashWhitespace(label), MAX_LABEL_CHARS)
}

function attributeOf(tag: string, wanted: string): string {
  // The first of repeated attributes counts, as in a browser, even when it is empty.
  let found: string | undefined
  readAttributes(tag, Math.max(0, tag.search(/\s/)), (name, value) => {
    if (name === wanted) found ??= value
  })
  return found ?? ''
}

/** Some mailers write every sign of an address by its name. */
const SIGNS: Readonly<Record<string, string>> = {
  colon: ':',
  comma: ',',
  commat: '@',
  equals: '=',
  lowbar: '_',
  num: '#',
  percnt: '%',
  period: '.',
  plus: '+',
  quest: '?',
  sol: '/'
}

/** As the page's browser reads an attribute, which also takes some references without their semicolon. */
function decodeAddress(value: string): string {
  // "&amp" may lack its semicolon, but not before a letter, a digit or "=". Other names need
  // theirs, so "&copy=1" in a query stays as it is.
  return value.replace(/&(#x[\da-f]+|#\d+|amp(?![a-z\d=])|[a-z]+(?=;));?/gi, (reference, name: string) => {
    const decoded = lookup(SIGNS, name) ?? decodeEntities(`&${name};`)
    return decoded === `&${name};` ? reference : decoded
  })
}
