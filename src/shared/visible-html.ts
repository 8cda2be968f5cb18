import { decodeEntities } from './html-to-text.ts'
import { isReadable, lookOf, PLAIN_LOOK, type TextLook } from './text-look.ts'

const words = (list: string): ReadonlySet<string> => new Set(list.split(' '))
const VOID_TAGS = words('area base br col embed hr img input link meta source track wbr')
/** Their content is no markup. */
const RAW_TEXT_TAGS = words('script style title textarea')
/** These end where the next of their kind begins. */
const SELF_ENDING_TAGS = words('p li dt dd td th tr option')

const LOOK_ATTRIBUTES = words('hidden style color size background bgcolor')

/** In words and attributes; a tag costs as much as several. Newsletters stay far below it. */
const MARKUP_BUDGET = 150_000
const TAG_COST = 4

/** As much of the HTML as can be read without holding up the process: a hostile mail can have a million tags. */
export function withinBudget(html: string): string {
  const piece = /<|[\s/"']+/g
  for (let spent = 0; spent < MARKUP_BUDGET; spent += html[piece.lastIndex - 1] === '<' ? TAG_COST : 1) {
    if (!piece.test(html)) return html
  }
  return html.slice(0, piece.lastIndex - 1)
}

/**
 * The HTML without comments and without the words that its own attributes hide. What the user doesn't see must not
 * steer what a model says about the mail. Takes any markup in one pass.
 */
export function withoutHiddenElements(html: string): string {
  const markup = /<!--|<(\/?)([a-z][^\s/>]*)/gi
  const open = new OpenElements()
  let visible = ''
  let position = 0
  const readTo = (end: number) => {
    const words = html.slice(position, end)
    if (isReadable(open.look) || (!open.look.hidden && !/\S/.test(words))) visible += words
    position = end
  }

  for (let match = markup.exec(html); match; match = markup.exec(html)) {
    readTo(match.index)
    const name = match[2]?.toLowerCase()
    if (name === undefined) {
      position = findFrom(html, /-->/g, match.index + 2) + 3
      markup.lastIndex = position
      continue
    }
    const closing = match[1] === '/'
    const attributes = new Map<string, string>()
    const end = readAttributes(html, markup.lastIndex, (attribute, value) => {
      if (LOOK_ATTRIBUTES.has(attribute) && !attributes.has(attribute)) attributes.set(attribute, decodeEntities(value))
    })
    markup.lastIndex = end

    if (closing || (SELF_ENDING_TAGS.has(name) && open.innermost === name)) open.close(name)
    if (!closing && !VOID_TAGS.has(name)) open.add(name, lookOf(name, attributes, open.look))
    // A tag that was cut off at the end is no text.
    if (!open.look.hidden && html[end - 1] === '>') visible += html.slice(match.index, end)
    position = end
    if (!closing && RAW_TEXT_TAGS.has(name)) markup.lastIndex = findFrom(html, new RegExp(`</${name}`, 'gi'), end)
  }
  readTo(html.length)
  return visible
}

const ATTRIBUTE = /[\s/]*([^\s/>][^\s/>=]*)(?:\s*=\s*(?:"([^"]*)"?|'([^']*)'?|([^\s>]*)))?/y
const TAG_END = /[\s/]*>?/y

/** Reads on from behind a tag's name, and answers where the tag ends. */
export function readAttributes(html: string, start: number, take: (name: string, value: string) => void): number {
  let end = start
  ATTRIBUTE.lastIndex = start
  for (let match = ATTRIBUTE.exec(html); match; match = ATTRIBUTE.exec(html)) {
    end = ATTRIBUTE.lastIndex
    take(match[1]?.toLowerCase() ?? '', match[2] ?? match[3] ?? match[4] ?? '')
  }
  TAG_END.lastIndex = end
  TAG_END.test(html)
  return TAG_END.lastIndex
}

/** The text's end when there is no match. */
function findFrom(text: string, pattern: RegExp, start: number): number {
  pattern.lastIndex = start
  return pattern.exec(text)?.index ?? text.length
}

class OpenElements {
  private readonly elements: { readonly name: string; readonly look: TextLook }[] = []
  /** Spares a search of all that is open for every end tag that closes nothing. */
  private readonly counts = new Map<string, number>()

  get innermost(): string | undefined {
    return this.elements.at(-1)?.name
  }

  get look(): TextLook {
    return this.elements.at(-1)?.look ?? PLAIN_LOOK
  }

  add(name: string, look: TextLook): void {
    this.elements.push({ name, look })
    this.count(name, 1)
  }

  /** Closes the innermost element of this name and all that were left open inside it. */
  close(name: string): void {
    if (!this.counts.get(name)) return
    const start = this.elements.findLastIndex((element) => element.name === name)
    for (const closed of this.elements.splice(start)) this.count(closed.name, -1)
  }

  private count(name: string, change: number): void {
    this.counts.set(name, (this.counts.get(name) ?? 0) + change)
  }
}
