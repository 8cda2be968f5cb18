/*
 * Gathers the web links of a mail into a map from `linkKey` to the texts that link there. Plain
 * text is searched for bare addresses, while HTML is parsed for its anchors. Both end in one loop,
 * so addresses with the same key share one entry and their texts.
 */
import { isHtmlSource } from '../../../shared/html-to-text.ts'
import { bareAddresses, linkKey, MAX_LINK_SCAN_CHARS, withoutPictureData } from '../../../shared/web-links.ts'
import { parseForeignHtml } from '../../kit/parse-html.ts'

const MAX_ANCHORS = 2000
const MAX_LABELS_PER_LINK = 8

const SAFE_HREF = /^https?:\/\//i

/** The addresses that a mail holds, by `linkKey`, each with the texts that link to it. */
export type MailLinks = ReadonlyMap<string, readonly string[]>

interface MailLink {
  readonly url: string
  readonly text: string
}

export function isWebAddress(url: string): boolean {
  return SAFE_HREF.test(url)
}

/** Every link of a mail. What isn't among them was made up. */
export function collectMailLinks({
  html,
  text = ''
}: {
  readonly html?: string | undefined
  readonly text?: string | undefined
}): MailLinks {
  const isHtml = isHtmlSource(text)
  // HTML in `text` counts only when `html` is undefined: an empty `html` still wins and gives no
  // anchors.
  const markup = html ?? (isHtml ? text : '')
  const labels = new Map<string, string[]>()
  const bare = isHtml ? [] : bareAddresses(text).map((url) => ({ url, text: '' }))
  for (const { url, text: label } of [...bare, ...anchorsIn(markup)]) {
    const key = linkKey(url)
    const known = labels.get(key) ?? []
    labels.set(key, known)
    // A bare address has no text, yet its key stays with an empty list, so `has` finds it.
    if (label !== '' && known.length < MAX_LABELS_PER_LINK && !known.includes(label)) known.push(label)
  }
  return labels
}

function anchorsIn(html: string): readonly MailLink[] {
  if (html === '') return []
  const document = parseForeignHtml(withoutPictureData(html).slice(0, MAX_LINK_SCAN_CHARS))
  // The limit comes before the filter, so anchors that are dropped later use it up too.
  return Array.from(document?.querySelectorAll('a[href]') ?? [])
    .slice(0, MAX_ANCHORS)
    .map((anchor) => ({
      url: (anchor.getAttribute('href') ?? '').trim(),
      text: anchor.textContent.replace(/\s+/g, ' ').trim()
    }))
    .filter(({ url }) => isWebAddress(url))
}
