import { decodeEntities } from '../../../shared/html-to-text.ts'

const PICTURE_DATA = /data:[\w/+.;=-]{0,100};base64,[\w+/=%\r\n-]*/gi
const HIDING_STYLE = /(?<![\w-])(?:display\s*:\s*none|visibility\s*:\s*hidden)/i

const words = (list: string): ReadonlySet<string> => new Set(list.split(' '))
const VOID_TAGS = words('area base br col embed hr img input link meta source track wbr')
/** Their content is no markup. */
const RAW_TEXT_TAGS = words('script style title textarea')
/** These end where the next of their kind begins. */
const SELF_ENDING_TAGS = words('p li dt dd td th tr option')

/** A mail's pictures stand in its HTML as addresses, and one of them outweighs all its words. */
export function withoutPictureData(html: string): string {
  return html.replace(PICTURE_DATA, 'data:')
}

/**
 * The HTML without the elements that their own attributes hide. Words that the user doesn't see must not steer
 * what a model says about the mail. Takes any markup in one pass.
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
      markup.lastIndex = findFrom(html, /-->/g, match.index + 2)
      continue
    }
    const closing = match[1] === '/'
    const { end, hides } = readAttributes(html, markup.lastIndex)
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

function readAttributes(html: string, start: number): { readonly end: number; readonly hides: boolean } {
  let end = start
  let hides = false
  ATTRIBUTE.lastIndex = start
  for (let match = ATTRIBUTE.exec(html); match; match = ATTRIBUTE.exec(html)) {
    const name = match[1]?.toLowerCase()
    hides ||= name === 'hidden'
    hides ||= name === 'style' && HIDING_STYLE.test(decodeEntities(match[2] ?? match[3] ?? match[4] ?? ''))
    end = ATTRIBUTE.lastIndex
  }
  return { end, hides }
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
