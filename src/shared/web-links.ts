// The main process offers a mail's links to the model, and the page shows only picks that it finds in the mail
// itself. What both must read the same way stands here.

/** How much of a body is searched for links. */
export const MAX_LINK_SCAN_CHARS = 2 * 1024 * 1024
const MAX_BARE_ADDRESSES = 500

/**
 * Some sentences go on behind an address without a blank: East Asian and Thai ones, and Turkish ones behind a printed
 * apostrophe. Browsers copy addresses without such letters.
 */
export const ENDS_ADDRESS = '\\u0e00-\\u0e7f\\u2018-\\u201f\\u3000-\\u30ff\\u3400-\\u9fff\\uac00-\\ud7af\\uff00-\\uffef'
const IN_ADDRESS = `[^\\s<>"'\\]${ENDS_ADDRESS}]`
const BARE_ADDRESS = new RegExp(`\\bhttps?://${IN_ADDRESS}{1,2048}`, 'gi')
const WHOLE_ADDRESS = new RegExp(`\\bhttps?://${IN_ADDRESS}*(?![.,;:!?)])${IN_ADDRESS}`, 'gi')
const CLOSING_PUNCTUATION = /(?<![.,;:!?)])[.,;:!?)]+$/
const PICTURE_DATA = /data:[\w/+.;=-]{0,100};base64,[\w+/=%\r\n-]*/gi

/** Addresses that differ only in a slash at the end are one. */
export function linkKey(url: string): string {
  return url.trim().replace(/\/$/, '')
}

/** The host without its "www.". */
export function linkHost(url: string): string {
  return URL.parse(url)?.hostname.replace(/^www\./, '') ?? url
}

/** The text with each address as its host alone: the rest of it is long, and may be a key. */
export function withHostsAlone(text: string): string {
  return text.replace(WHOLE_ADDRESS, linkHost)
}

/** The web addresses that stand in plain text, without the punctuation of their sentences. */
export function bareAddresses(text: string): readonly string[] {
  const urls: string[] = []
  for (const [address] of text.slice(0, MAX_LINK_SCAN_CHARS).matchAll(BARE_ADDRESS)) {
    const url = address.replace(CLOSING_PUNCTUATION, '')
    if (/^https?:\/\/./i.test(url)) urls.push(url)
    if (urls.length === MAX_BARE_ADDRESSES) break
  }
  return urls
}

/** A mail's pictures stand in its HTML as addresses, and one outweighs all its words: they go before any cut. */
export function withoutPictureData(html: string): string {
  return html.replace(PICTURE_DATA, 'data:')
}
