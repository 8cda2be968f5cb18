import { colorTone, type Tone } from './color-tone.ts'
import { GROUND_PROPERTY, TURN_ATTRIBUTE, type Turn } from './mail-style.ts'

/** A background that nothing shines through. */
interface Ground {
  readonly color: string
  readonly tone: Tone
}

/** An element that is shown, with what the dark theme has to know of it. */
interface Area {
  readonly element: HTMLElement
  readonly ownTone: Tone | undefined
  /** Its own, or the nearest behind it. */
  readonly ground: Ground
  readonly hasPicture: boolean
  /** How many characters stand in it, and how many of these on dark. */
  readonly text: number
  readonly textOnDark: number
  readonly parts: readonly Area[]
}

const WHITE: Ground = { color: '#fff', tone: 'light' }
const NO_COLOR = 'rgba(0, 0, 0, 0)'

/**
 * Marks what the dark theme turns over. That is the whole of a mail on light paper, and nothing of one that is dark
 * by itself. Many newsletters lay light sheets on dark paper: there it is the sheets.
 */
export function planDarkTheme({ body }: Document, canLoad: (address: string) => boolean): void {
  const mail = survey(body, WHITE, canLoad)
  if (!mail) return
  const isMost = (text: number) => text > mail.text / 2
  const isPicture = ({ hasPicture, text }: Area) => hasPicture && !isMost(text)

  const papers = outermost(mail, ({ element, ownTone }) => (element === body ? ownTone === 'dark' : !!ownTone))
  const darkPapers = papers.filter(({ ownTone }) => ownTone === 'dark')
  const onDarkPaper = darkPapers.length > 0 && sum(darkPapers, 'text') === mail.text
  const sheetsOn = (paper: Area) => outermost(paper, (area) => area.ownTone === 'light' || isPicture(area))
  const sheets = isMost(mail.textOnDark) ? [] : darkPapers.flatMap(sheetsOn).filter((area) => !isPicture(area))
  const staysAsItIs = (area: Area) => isPicture(area) || isDarkSheet(area)

  body.removeAttribute(TURN_ATTRIBUTE)
  for (const sheet of onDarkPaper ? sheets : [mail]) {
    turn(sheet, 'over')
    for (const part of sheet.parts.flatMap((part) => outermost(part, staysAsItIs))) {
      turn(part, 'back')
      // Its text is as dark as before, and the picture may not cover what lies behind that.
      if (part.text > 0) part.element.style.setProperty(GROUND_PROPERTY, part.ground.color)
    }
  }
}

/** What was dark on light paper stays dark, with its text or, as in many a header, with nothing but a logo. */
function isDarkSheet({ element, ownTone, text, textOnDark }: Area): boolean {
  return ownTone === 'dark' && (text > 0 ? textOnDark > text / 2 : element.querySelector('img') !== null)
}

function survey(element: HTMLElement, behind: Ground, canLoad: (address: string) => boolean): Area | undefined {
  const { display, backgroundColor: color, backgroundImage } = getComputedStyle(element)
  if (display === 'none' && !element.hidden) return undefined
  // An image is no sheet: the colour behind a logo belongs to the logo.
  const ownTone = color === NO_COLOR || element.localName === 'img' ? undefined : colorTone(color)
  const ground = ownTone ? { color, tone: ownTone } : behind
  const parts: Area[] = []
  let ownText = 0
  for (const node of element.childNodes) {
    if (node.nodeType === Node.TEXT_NODE) ownText += node.nodeValue?.trim().length ?? 0
    const part = node.nodeType === Node.ELEMENT_NODE && survey(node as HTMLElement, ground, canLoad)
    if (part) parts.push(part)
  }
  const picture = backgroundImage.split('url("', 2)[1]
  // What is folded away may be unfolded, so its pictures count; its text doesn't.
  const counts = Number(display !== 'none')
  return {
    element,
    ownTone,
    ground,
    hasPicture: picture !== undefined && canLoad(picture),
    text: counts * (ownText + sum(parts, 'text')),
    textOnDark: counts * ((ground.tone === 'dark' ? ownText : 0) + sum(parts, 'textOnDark')),
    parts
  }
}

/** The areas that pass and lie in no other that does. */
function outermost(area: Area, passes: (area: Area) => boolean): readonly Area[] {
  return passes(area) ? [area] : area.parts.flatMap((part) => outermost(part, passes))
}

function sum(areas: readonly Area[], field: 'text' | 'textOnDark'): number {
  return areas.reduce((total, area) => total + area[field], 0)
}

function turn({ element }: Area, how: Turn): void {
  element.setAttribute(TURN_ATTRIBUTE, how)
}
