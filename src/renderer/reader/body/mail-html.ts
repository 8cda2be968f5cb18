import { normalizeCid, replaceCidLinks } from '../../../shared/cid-links.ts'
import { unkernEndlessWords } from './endless-words.ts'
import { foldQuotes } from './fold-quotes.ts'
import { directLines } from './line-direction.ts'
import { titleLinks } from './link-titles.ts'
import { keepPaper } from './mail-paper.ts'
import { sanitizeMail } from './sanitize-mail.ts'

/** Addresses of a mail's inline images, by normalised content id. */
export type InlineImages = ReadonlyMap<string, string>

const SCHEME_RELATIVE = /^\s*\/\/(?!\/)/
const SCHEME_RELATIVE_IN_CSS = /(url\(\s*["']?|@import\s+["']\s*)\/\/(?!\/)/gi
const CID_SOURCE = /^\s*cid:/i
const PIXEL_SIZE = /^\s*[01](?:\.0*)?\s*(?:px)?\s*$/i
const COLOR_SCHEME_QUERY = /\(\s*prefers-color-scheme\s*:\s*(dark|light)\s*\)/gi

/** A mail's own HTML as the body of a mail document; empty where nothing is left of it. */
export function sanitizedBody(html: string, expandQuotes: boolean, inlineImages: InlineImages): string {
  const body = sanitizeMail(html)
  if (!body) return ''
  titleLinks(body)
  completeSchemeRelativeLinks(body)
  removeTrackingPixels(body)
  letSelect(body)
  if (inlineImages.size > 0) resolveInlineImages(body, inlineImages)
  keepToLightRules(body)
  foldQuotes(body, { expanded: expandQuotes })
  unkernEndlessWords(body)
  directLines(body)
  return keepPaper(body).innerHTML
}

/** The page is a file: what begins with two slashes would be looked for on a file server. */
function completeSchemeRelativeLinks(body: Element): void {
  for (const name of ['src', 'background', 'poster']) {
    for (const element of body.querySelectorAll(`[${name}]`)) {
      const value = element.getAttribute(name) ?? ''
      if (SCHEME_RELATIVE.test(value)) element.setAttribute(name, `https:${value.trim()}`)
    }
  }
  rewriteStyles(body, (css) => (css.includes('//') ? css.replace(SCHEME_RELATIVE_IN_CSS, '$1https://') : css))
}

/** Images too small to see only tell their sender that the mail was opened. */
function removeTrackingPixels(body: Element): void {
  for (const image of body.querySelectorAll('img')) {
    if (CID_SOURCE.test(image.getAttribute('src') ?? '')) continue
    const sides = (['width', 'height'] as const).map(
      (side) => image.style.getPropertyValue(side) || image.getAttribute(side) || ''
    )
    if (sides.every((side) => PIXEL_SIZE.test(side))) image.remove()
  }
}

/** No rule of ours wins over an element's own "!important". */
function letSelect(body: Element): void {
  for (const element of body.querySelectorAll<HTMLElement>('[style*="user-select" i]')) {
    element.style.removeProperty('user-select')
  }
}

function resolveInlineImages(body: Element, inlineImages: InlineImages): void {
  for (const image of body.querySelectorAll('img[src]')) {
    const source = image.getAttribute('src') ?? ''
    const address = CID_SOURCE.test(source) && inlineImages.get(normalizeCid(source.replace(CID_SOURCE, '')))
    if (address) image.setAttribute('src', address)
  }
  const resolve = (text: string) => (/cid:/i.test(text) ? replaceCidLinks(text, (cid) => inlineImages.get(cid)) : text)
  for (const element of body.querySelectorAll('[background]')) {
    element.setAttribute('background', resolve(element.getAttribute('background') ?? ''))
  }
  rewriteStyles(body, resolve)
}

/**
 * The reader itself turns a mail dark. Rules that a mail has for dark screens would be turned light by that,
 * so they never apply: each question after the colour scheme becomes one whose answer is known.
 */
function keepToLightRules(body: Element): void {
  const answer = (text: string) =>
    text.replace(COLOR_SCHEME_QUERY, (_query, scheme: string) =>
      scheme.toLowerCase() === 'dark' ? '(max-width:0)' : '(min-width:0)'
    )
  for (const sheet of body.querySelectorAll('style')) {
    if (sheet.textContent.includes('prefers-color-scheme')) sheet.textContent = answer(sheet.textContent)
    if (sheet.media) sheet.media = answer(sheet.media)
  }
}

/** Passes every style attribute and style sheet through a function. */
function rewriteStyles(body: Element, rewrite: (css: string) => string): void {
  for (const element of body.querySelectorAll('[style]')) {
    const css = element.getAttribute('style') ?? ''
    const rewritten = rewrite(css)
    if (rewritten !== css) element.setAttribute('style', rewritten)
  }
  for (const sheet of body.querySelectorAll('style')) {
    const css = sheet.textContent
    const rewritten = rewrite(css)
    if (rewritten !== css) sheet.textContent = rewritten
  }
}
