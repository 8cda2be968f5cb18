import { isHtmlSource } from '../../shared/html-to-text.ts'

const MAX_HTML_CHARS = 2 * 1024 * 1024
const MAX_SCAN_CHARS = 2 * 1024 * 1024
const MAX_ANCHORS = 2000
const MAX_BARE_ADDRESSES = 500
const MAX_LABELS_PER_LINK = 8

const BARE_ADDRESS = /\bhttps?:\/\/[^\s<>"'\]]{1,2048}/gi
const SAFE_HREF = /^https?:\/\//i

/** The addresses that a mail holds, by `linkKey`, each with the texts that link to it. */
export type MailLinks = ReadonlyMap<string, readonly string[]>

interface MailLink {
  readonly url: string
  readonly text: string
}

/** Addresses that differ only in a slash at the end are one. */
export function linkKey(url: string): string {
  return url.trim().replace(/\/$/, '')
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
  const markup = html ?? (isHtml ? text : '')
  const labels = new Map<string, string[]>()
  for (const { url, text: label } of [...(isHtml ? [] : bareAddresses(text)), ...anchorsIn(markup)]) {
    const key = linkKey(url)
    const known = labels.get(key) ?? []
    labels.set(key, known)
    if (label !== '' && known.length < MAX_LABELS_PER_LINK && !known.includes(label)) known.push(label)
  }
  return labels
}

function bareAddresses(text: string): readonly MailLink[] {
  const links: MailLink[] = []
  for (const [address] of text.slice(0, MAX_SCAN_CHARS).matchAll(BARE_ADDRESS)) {
    const url = address.replace(/[.,;:!?)]+$/, '')
    if (/^https?:\/\/./i.test(url)) links.push({ url, text: '' })
    if (links.length === MAX_BARE_ADDRESSES) break
  }
  return links
}

function anchorsIn(html: string): readonly MailLink[] {
  if (html === '') return []
  // A parsed document that no window shows loads nothing and runs nothing.
  const document = new DOMParser().parseFromString(html.slice(0, MAX_HTML_CHARS), 'text/html')
  return Array.from(document.querySelectorAll('a[href]'))
    .slice(0, MAX_ANCHORS)
    .map((anchor) => ({
      url: (anchor.getAttribute('href') ?? '').trim(),
      text: anchor.textContent.replace(/\s+/g, ' ').trim()
    }))
    .filter(({ url }) => isWebAddress(url))
}
