import { lookup } from './lookup.ts'

/** What decides whether text can be read. Size and colours hold for all inside, until an element sets its own. */
export interface TextLook {
  /** Whether the element hides all that is in it, whatever that says of itself. */
  readonly hidden: boolean
  /** In pixels. */
  readonly size: number
  readonly ink: Color
  readonly paper: Color
}

/** Red, green and blue. None is a colour that isn't known, such as a picture's: it never hides text. */
type Color = readonly number[] | undefined

type Attributes = ReadonlyMap<string, string>

const DEFAULT_SIZE = 15
export const PLAIN_LOOK: TextLook = { hidden: false, size: DEFAULT_SIZE, ink: [0, 0, 0], paper: [255, 255, 255] }

/** Nobody reads letters of one pixel, or this close to the colour behind them. */
const MAX_HIDDEN_SIZE = 1
const MAX_HIDDEN_CONTRAST = 24
const MAX_HIDDEN_OPACITY = 0.05
/** Whoever moves text this far up or to the left doesn't want it to be seen. */
const OFF_SCREEN = -500

const PIXELS: Readonly<Record<string, number>> = { px: 1, pt: 4 / 3, pc: 16, cm: 38, mm: 3.8, in: 96, rem: 16 }
/** The ones by which mail hides words; any other is taken for visible. */
const COLOR_NAMES: Readonly<Record<string, string>> = { white: '#fff', black: '#000' }
/** The reader gives these a colour or a size of their own. */
const OWN_INK = new Set(['a', 'blockquote'])
const OWN_SIZE = new Set(['h3'])
/** Cells grow with their text, and words within a line have no height to be cut to. */
const NEVER_CLIPPED = new Set('table tr td th span a b i u em strong small font'.split(' '))

export function isReadable({ hidden, size, ink, paper }: TextLook): boolean {
  if (hidden || size <= MAX_HIDDEN_SIZE) return false
  return !ink || !paper || ink.some((value, index) => Math.abs(value - (paper[index] ?? 0)) > MAX_HIDDEN_CONTRAST)
}

/** The look of an element's text by its tag and attributes. A style sheet's classes may hide on phones alone. */
export function lookOf(tag: string, attributes: Attributes, outer: TextLook): TextLook {
  if (attributes.size === 0 && !OWN_INK.has(tag) && !OWN_SIZE.has(tag)) return outer
  const style = declarationsOf(attributes.get('style') ?? '')
  const paper = paperOf(attributes, style, outer.paper)
  const hasOwnSize = OWN_SIZE.has(tag) || (tag === 'font' && attributes.has('size'))
  return {
    hidden: outer.hidden || (attributes.has('hidden') && !style.has('display')) || isAway(tag, style),
    size: sizeOf(style, outer.size) ?? (hasOwnSize ? DEFAULT_SIZE : outer.size),
    ink: inkOf(tag, attributes, style, { ...outer, paper }),
    paper
  }
}

function declarationsOf(style: string): ReadonlyMap<string, string> {
  const declarations = new Map<string, string>()
  for (const declaration of style.toLowerCase().split(';')) {
    const colon = declaration.indexOf(':')
    const value = declaration.slice(colon + 1).replace('!important', '')
    if (colon > 0) declarations.set(declaration.slice(0, colon).trim(), value.trim())
  }
  return declarations
}

function isAway(tag: string, style: ReadonlyMap<string, string>): boolean {
  const get = (name: string) => style.get(name) ?? ''
  const length = (name: string) => pixels(get(name), DEFAULT_SIZE) ?? Number.NaN
  const isClipped =
    /hidden|clip|auto|scroll/.test(`${get('overflow')} ${get('overflow-x')} ${get('overflow-y')}`) &&
    (!NEVER_CLIPPED.has(tag) || style.has('display'))
  const isPlaced = /absolute|fixed|relative/.test(get('position'))
  return (
    get('display') === 'none' ||
    get('visibility') === 'hidden' ||
    Number.parseFloat(get('opacity')) <= MAX_HIDDEN_OPACITY ||
    (isClipped && ['max-height', 'height', 'max-width', 'width'].some((name) => length(name) <= MAX_HIDDEN_SIZE)) ||
    ['text-indent', 'margin-left', 'margin-top'].some((name) => length(name) <= OFF_SCREEN) ||
    (isPlaced && ['left', 'top'].some((name) => length(name) <= OFF_SCREEN))
  )
}

function sizeOf(style: ReadonlyMap<string, string>, outer: number): number | undefined {
  const shorthand = /(?:^|\s)(0|[\d.]+[a-z%]+)(?=[\s/])/.exec(style.get('font') ?? '')?.[1]
  const size = style.get('font-size') ?? shorthand
  if (size === undefined) return undefined
  return /^(?:inherit|unset|smaller|larger)$/.test(size) ? outer : (pixels(size, outer) ?? DEFAULT_SIZE)
}

/** None for what is no plain length. `em` is the size that "em" and "%" count from. */
function pixels(value: string, em: number): number | undefined {
  const [, number = '', unit = ''] = /^(-?(?:\d+(?:\.\d*)?|\.\d+))([a-z]*|%)$/.exec(value) ?? []
  if (number !== '' && Number(number) === 0) return 0
  const relative = unit === 'em' ? em : unit === '%' ? em / 100 : lookup(PIXELS, unit)
  return relative === undefined ? undefined : Number(number) * relative
}

function paperOf(attributes: Attributes, style: ReadonlyMap<string, string>, outer: Color): Color {
  const shorthand = style.get('background')
  if (attributes.has('background') || /url|gradient/.test(`${shorthand} ${style.get('background-image')}`)) {
    return undefined
  }
  const color = style.get('background-color') ?? shorthand ?? attributes.get('bgcolor')
  return color === undefined || /^(?:none|inherit|initial|unset)?$/.test(color) ? outer : colorOf(color, outer)
}

function inkOf(
  tag: string,
  attributes: Attributes,
  style: ReadonlyMap<string, string>,
  { ink, paper }: TextLook
): Color {
  const color = style.get('color') ?? (tag === 'font' ? attributes.get('color') : undefined)
  if (color === undefined) return OWN_INK.has(tag) ? undefined : ink
  return /^(?:inherit|unset)$/.test(color) ? ink : colorOf(color, paper)
}

/** A colour that one sees through is the one behind it. */
function colorOf(text: string, behind: Color): Color {
  const color = text.trim().toLowerCase()
  if (color === 'transparent') return behind
  const hex = /^#?([\da-f]{3,8})$/.exec(lookup(COLOR_NAMES, color) ?? color)?.[1]
  const [red, green, blue, alpha = 1] = hex
    ? hexValues(hex)
    : (/^rgba?\(([^()]*)\)$/
        .exec(color)?.[1]
        ?.split(/[\s,/]+/)
        .map(Number.parseFloat) ?? [])
  if (red === undefined || green === undefined || blue === undefined) return undefined
  return alpha <= MAX_HIDDEN_OPACITY ? behind : [red, green, blue]
}

function hexValues(hex: string): readonly number[] {
  const pairs = hex.length < 6 ? Array.from(hex, (digit) => digit + digit) : (hex.match(/../g) ?? [])
  return pairs.map((pair, index) => Number.parseInt(pair, 16) / (index === 3 ? 255 : 1))
}
