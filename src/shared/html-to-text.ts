import { shortenText } from './text.ts'

/** Character references by name. Names whose case matters (Ä and ä) stand in both forms. */
const NAMED_ENTITIES: Readonly<Record<string, string>> = {
  nbsp: ' ',
  amp: '&',
  lt: '<',
  gt: '>',
  quot: '"',
  apos: "'",
  rsquo: '’',
  lsquo: '‘',
  rdquo: '”',
  ldquo: '“',
  mdash: '—',
  ndash: '–',
  hellip: '…',
  middot: '·',
  bull: '•',
  copy: '©',
  reg: '®',
  trade: '™',
  zwnj: '',
  zwj: '',
  ...namesOf(
    'Agrave À Aacute Á Acirc Â Atilde Ã Auml Ä Aring Å AElig Æ Ccedil Ç Egrave È Eacute É Ecirc Ê Euml Ë ' +
      'Igrave Ì Iacute Í Icirc Î Iuml Ï ETH Ð Ntilde Ñ Ograve Ò Oacute Ó Ocirc Ô Otilde Õ Ouml Ö Oslash Ø ' +
      'Ugrave Ù Uacute Ú Ucirc Û Uuml Ü Yacute Ý THORN Þ szlig ß agrave à aacute á acirc â atilde ã auml ä ' +
      'aring å aelig æ ccedil ç egrave è eacute é ecirc ê euml ë igrave ì iacute í icirc î iuml ï eth ð ' +
      'ntilde ñ ograve ò oacute ó ocirc ô otilde õ ouml ö oslash ø ugrave ù uacute ú ucirc û uuml ü yacute ý ' +
      'thorn þ yuml ÿ Yuml Ÿ OElig Œ oelig œ Scaron Š scaron š'
  ),
  ...namesOf('cent ¢ pound £ curren ¤ yen ¥ euro €'),
  ...namesOf(
    'iexcl ¡ iquest ¿ brvbar ¦ sect § uml ¨ ordf ª ordm º laquo « raquo » not ¬ macr ¯ deg ° plusmn ± ' +
      'acute ´ micro µ para ¶ cedil ¸ times × divide ÷ sbquo ‚ bdquo „ lsaquo ‹ rsaquo › dagger † Dagger ‡ permil ‰'
  ),
  // Spaces of other widths are spaces; marks that only steer line breaks and direction vanish.
  ensp: ' ',
  emsp: ' ',
  thinsp: ' ',
  shy: '',
  lrm: '',
  rlm: ''
}

const SKIP_CONTENT: ReadonlySet<string> = new Set(['script', 'style', 'head', 'title', 'noscript', 'template'])

const BLOCK_TAGS: ReadonlySet<string> = new Set(
  'p div section article header footer table tr h1 h2 h3 h4 h5 h6 blockquote pre ul ol'.split(' ')
)

/** The most of a body that a preview reads. */
const SNIPPET_SOURCE_LIMIT = 64 * 1024
const SNIPPET_LENGTH = 160

/** HTML as readable plain text. Takes any markup, however broken, in one pass. */
export function htmlToText(html: string): string {
  return normalizeWhitespace(decodeEntities(stripTags(html)))
}

/** A quoted attribute with a ">" in it, such as the "Read more >" of a newsletter's picture. */
const QUOTED_TAG_END = /=(["'])[^"'<>]*>[^"'<]*\1/g

/** The text without tags, comments and what is never shown; blocks and cells keep apart. */
export function stripTags(source: string): string {
  const html = source.replace(QUOTED_TAG_END, (attribute) => attribute.replaceAll('>', '&gt;'))
  // Lowering only A to Z keeps every position; toLowerCase() would lengthen some letters.
  const lowered = html.replace(/[A-Z]+/g, (letters) => letters.toLowerCase())
  const tagName = /(\/?)\s{0,8}([a-z][a-z\d-]{0,31})/iy
  const pieces: string[] = []
  let position = 0
  // The next ">" is looked up once, not once for every "<", or "<<<<…" would cost quadratic time.
  let end = -2

  for (;;) {
    const start = html.indexOf('<', position)
    if (start === -1) break
    pieces.push(html.slice(position, start))

    if (html.startsWith('<!--', start)) {
      const close = html.indexOf('-->', start + 4)
      if (close === -1) return pieces.join('')
      position = close + 3
      continue
    }

    if (end !== -1 && end < start) end = html.indexOf('>', start)
    const next = html.charAt(start + 1)
    if (end !== -1 && (next === '!' || next === '?')) {
      position = end + 1
      continue
    }

    tagName.lastIndex = start + 1
    const tag = end === -1 ? null : tagName.exec(html)
    if (!tag) {
      pieces.push('<')
      position = start + 1
      continue
    }

    const name = (tag[2] ?? '').toLowerCase()
    const closing = tag[1] === '/'
    position = end + 1
    if (!closing && SKIP_CONTENT.has(name)) {
      const close = lowered.indexOf(`</${name}`, position)
      const after = close === -1 ? -1 : html.indexOf('>', close)
      if (after === -1) return pieces.join('')
      position = after + 1
    } else {
      pieces.push(tagSeparator(name, closing))
    }
  }
  pieces.push(html.slice(position))
  return pieces.join('')
}

function tagSeparator(name: string, closing: boolean): string {
  if (name === 'br' || BLOCK_TAGS.has(name)) return '\n'
  if (name === 'li') return closing ? '' : '\n- '
  if (name === 'td' || name === 'th') return closing ? ' ' : ''
  return ''
}

/** Decodes each character reference once; what it gives is not read again. */
export function decodeEntities(text: string): string {
  return text.replace(
    /&(?:#x([\da-f]{1,8})|#(\d{1,8})|([a-z]{1,32}));/gi,
    (reference, hex: string | undefined, decimal: string | undefined, name: string | undefined) => {
      if (name !== undefined) return entityNamed(name) ?? reference
      const code = hex === undefined ? Number(decimal) : Number.parseInt(hex, 16)
      return code >= 1 && code <= 0x10ffff ? String.fromCodePoint(code) : reference
    }
  )
}

function entityNamed(name: string): string | undefined {
  if (Object.hasOwn(NAMED_ENTITIES, name)) return NAMED_ENTITIES[name]
  const lowered = name.toLowerCase()
  return Object.hasOwn(NAMED_ENTITIES, lowered) ? NAMED_ENTITIES[lowered] : undefined
}

export function normalizeWhitespace(text: string): string {
  return text
    .replace(/\r\n?/g, '\n')
    .replace(/\u00a0/g, ' ')
    .replace(/[\u200b-\u200d\ufeff]/g, '')
    .replace(/[ \t]+/g, ' ')
    .replace(/ ?\n ?/g, '\n')
    .replace(/\n{3,}/g, '\n\n')
    .trim()
}

/** Some senders declare an HTML document to be plain text. */
export function isHtmlSource(text: string): boolean {
  return /^\s{0,200}<(?:!doctype\s|html[\s>]|\?xml\s)/i.test(text)
}

/** The one-line preview of a mail: its own words, without quoted lines. */
export function makeSnippet(
  body: { readonly text?: string; readonly html?: string },
  maxLength = SNIPPET_LENGTH
): string {
  const text = body.text !== undefined && /\S/.test(body.text) ? body.text.slice(0, SNIPPET_SOURCE_LIMIT) : ''
  const source =
    text !== '' && !isHtmlSource(text)
      ? normalizeWhitespace(text)
      : htmlToText(text || (body.html ?? '').slice(0, SNIPPET_SOURCE_LIMIT))
  return snippetOfText(source, maxLength)
}

/** The same of what `htmlToText` has made already. */
export function snippetOfText(text: string, maxLength = SNIPPET_LENGTH): string {
  const line = text
    .split('\n')
    .filter((each) => !each.startsWith('>'))
    .join(' ')
    .replace(/\s+/g, ' ')
    .trim()
  return shortenText(line, maxLength)
}

/** Reads "name character name character …". */
function namesOf(list: string): Record<string, string> {
  const words = list.split(' ')
  return Object.fromEntries(words.flatMap((word, index) => (index % 2 === 0 ? [[word, words[index + 1] ?? '']] : [])))
}
