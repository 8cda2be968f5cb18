import createSanitizer, { type Config } from 'dompurify'
import { isEndlessMarkup } from '../../kit/endless-markup.ts'
import { parseForeignHtml } from '../../kit/parse-html.ts'
import { ABSENT_ATTRIBUTE, NARROWED_ATTRIBUTE, TURN_ATTRIBUTE } from './mail-style.ts'
import { UI_ATTR } from './quote-toggle.ts'

const SETTINGS = {
  RETURN_DOM: true,
  // Some senders put their style sheets in the head; these have to come along.
  FORCE_BODY: true,
  // The colour of the text, as old mail names it on its body.
  ADD_ATTR: ['text'],
  FORBID_TAGS: ['form', 'input', 'button', 'textarea', 'select', 'meta', 'base', 'link'],
  // Newsletters keep the Tab key from the links around their pictures.
  FORBID_ATTR: ['srcset', 'tabindex', UI_ATTR, TURN_ATTRIBUTE, ABSENT_ATTRIBUTE, NARROWED_ATTRIBUTE]
} as const satisfies Config

const STYLE_ELEMENT = /<style\b[\s\S]*?(?:<\/style|$)/gi
const COMMENT_MARKERS = /<!--|-->|<!\[CDATA\[|\]\]>/g
const EMBEDDED_IMAGE = /^data:image\/[\w.+-]+;base64,/i
const HTML_NAMESPACE = 'http://www.w3.org/1999/xhtml'

let sanitizer: ReturnType<typeof createSanitizer> | null = null

/**
 * Mail as a tree in which nothing can run. The tree belongs to a document that no window shows: nothing in it
 * loads, so a tracking pixel can be taken out before it has told anyone. A frame set has no body, and gives none;
 * neither does markup that never ends.
 */
export function sanitizeMail(html: string): HTMLElement | null {
  sanitizer ??= installHooks(createSanitizer(window))
  const markup = unwrapStyleComments(html)
  return isEndlessMarkup(markup) ? null : ((sanitizer.sanitize(markup, SETTINGS) || null) as HTMLElement | null)
}

function installHooks(purify: ReturnType<typeof createSanitizer>): ReturnType<typeof createSanitizer> {
  purify.addHook('afterSanitizeAttributes', (element) => {
    if (element.localName !== 'a') return
    element.setAttribute('target', '_blank')
    element.setAttribute('rel', 'noopener noreferrer')
  })
  purify.addHook('uponSanitizeAttribute', (_element, attribute) => {
    if (attribute.attrName === 'background' && EMBEDDED_IMAGE.test(attribute.attrValue)) attribute.forceKeepAttr = true
  })
  return purify
}

/**
 * Old clients needed style sheets hidden in comments. The sanitiser takes such a sheet for an attempt to
 * smuggle markup and drops it, so the comment marks go first.
 */
function unwrapStyleComments(html: string): string {
  const sheets = html.match(STYLE_ELEMENT)
  if (!sheets?.some((sheet) => sheet.search(COMMENT_MARKERS) !== -1)) return html
  const document = parseForeignHtml(html)
  if (!document) return html
  let changed = false
  for (const style of document.querySelectorAll('style')) {
    const rules = style.textContent.replace(COMMENT_MARKERS, '')
    if (style.namespaceURI !== HTML_NAMESPACE || rules === style.textContent || rules.includes('<')) continue
    style.textContent = rules
    changed = true
  }
  return changed ? document.documentElement.outerHTML : html
}
