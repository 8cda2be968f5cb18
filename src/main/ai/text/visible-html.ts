import { decodeEntities } from '../../../shared/html-to-text.ts'

const HIDING_STYLE = /(?<![\w-])(?:display\s*:\s*none|visibility\s*:\s*hidden)/i

const words = (list: string): ReadonlySet<string> => new Set(list.split(' '))
const VOID_TAGS = words('area base br col embed hr img input link meta source track wbr')
/** Their content is no markup. */
const RAW_TEXT_TAGS = words('script style title textarea')
/** These end where the next of their kind begins. */
const SELF_ENDING_TAGS = words('p li dt dd td th tr option')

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
 * The HTML without comments and the elements that their own attributes hide. Words that the user doesn't see
 * must not steer what a model says about the mail. Takes any markup in one pass.
 */
export function withoutHiddenElements(html: string): string {
  const markup = /<!--|<(\/?)([a-z][^\s/>]*)/gi
  const open = new OpenElements()
  let visible = ''
  /** Where the visible part that is being read began. */
  let shownFrom = 0
  /** How many elements are open around the hidden one that is being read. */
  let hiddenAt: number | null = null

  for (let match = markup.exec(html); match; match = markup.exec(html)) {
    const name = match[2]?.toLowerCase()
    if (name === undefined) {
      markup.lastIndex = findFrom(html, /-->/g, match.index + 2) + 3
      if (hiddenAt === null) visible += html.slice(shownFrom, match.index)
      shownFrom = markup.lastIndex
      continue
    }
    const closing = match[1] === '/'
    let hides = false
    const end = readAttributes(html, markup.lastIndex, (attribute, value) => {
      hides ||= attribute === 'hidden' || (attribute === 'style' && HIDING_STYLE.test(decodeEntities(value)))
    })
    markup.lastIndex = end

    if (closing || (SELF_ENDING_TAGS.has(name) && open.innermost === name)) open.close(name)
    if (hiddenAt !== null && open.depth <= hiddenAt) {
      hiddenAt = null
      shownFrom = match.index
    }
    if (closing || VOID_TAGS.has(name)) continue
    if (hides && hiddenAt === null) {
      visible += html.slice(shownFrom, match.index)
      hiddenAt = open.depth
    }
    open.add(name)
    if (RAW_TEXT_TAGS.has(name)) markup.lastIndex = findFrom(html, new RegExp(`</${name}`, 'gi'), end)
  }
  return hiddenAt === null ? visible + html.slice(shownFrom) : visible
}

const ATTRIBUTE = /[\s/]*([^\s/>][^\s/>=]*)(?:\s*=\s*(?:"([^"]*)"?|'([^']*)'?|([^\s>]*)))?/y

/** Reads on from behind a tag's name, and answers where its attributes end. */
export function readAttributes(html: string, start: number, take: (name: string, value: string) => void): number {
  let end = start
  ATTRIBUTE.lastIndex = start
  for (let match = ATTRIBUTE.exec(html); match; match = ATTRIBUTE.exec(html)) {
    end = ATTRIBUTE.lastIndex
    take(match[1]?.toLowerCase() ?? '', match[2] ?? match[3] ?? match[4] ?? '')
  }
  return end
}

/** The text's end when there is no match. */
function findFrom(text: string, pattern: RegExp, start: number): number {
  pattern.lastIndex = start
  return pattern.exec(text)?.index ?? text.length
}

class OpenElements {
  private readonly names: string[] = []
  /** Spares a search of all that is open for every end tag that closes nothing. */
  private readonly counts = new Map<string, number>()

  get depth(): number {
    return this.names.length
  }

  get innermost(): string | undefined {
    return this.names.at(-1)
  }

  add(name: string): void {
    this.names.push(name)
    this.count(name, 1)
  }

  /** Closes the innermost element of this name and all that were left open inside it. */
  close(name: string): void {
    if (!this.counts.get(name)) return
    for (const closed of this.names.splice(this.names.lastIndexOf(name))) this.count(closed, -1)
  }

  private count(name: string, change: number): void {
    this.counts.set(name, (this.counts.get(name) ?? 0) + change)
  }
}
