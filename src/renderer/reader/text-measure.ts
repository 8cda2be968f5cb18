interface Measure {
  /** Length of the text as it is written. */
  readonly length: number
  /** Length without white space. */
  readonly ink: number
  /** The same, without what style and title elements hold: nobody reads that. */
  readonly shown: number
}

/** How much text stands where in a tree. */
export interface TextMeasure {
  length(node: Node): number
  ink(node: Node): number
  shown(node: Node): number
  /** The nearest sibling before the node that has text. */
  textBefore(node: Node): Node | null
}

const NOTHING: Measure = { length: 0, ink: 0, shown: 0 }
const UNSHOWN = new Set(['style', 'title'])

/**
 * Measures a whole tree in one walk. Asking each element for its text instead would read the innermost text
 * once for every element around it, which a large mail full of tables makes seconds.
 */
export function measureText(root: Node): TextMeasure {
  const measures = new Map<Node, Measure>()
  const before = new Map<Node, Node>()

  const measure = (node: Node): Measure => {
    if (node.nodeType === Node.TEXT_NODE || node.nodeType === Node.CDATA_SECTION_NODE) {
      const text = node.nodeValue ?? ''
      const ink = text.replace(/\s+/g, '').length
      return { length: text.length, ink, shown: ink }
    }
    if (node.nodeType !== Node.ELEMENT_NODE) return NOTHING
    let [length, ink, shown] = [0, 0, 0]
    let last: Node | null = null
    for (let child = node.firstChild; child; child = child.nextSibling) {
      const part = measure(child)
      measures.set(child, part)
      if (last) before.set(child, last)
      if (part.ink > 0) last = child
      length += part.length
      ink += part.ink
      shown += part.shown
    }
    return { length, ink, shown: UNSHOWN.has(node.nodeName.toLowerCase()) ? 0 : shown }
  }
  measures.set(root, measure(root))

  const of = (node: Node) => measures.get(node) ?? NOTHING
  return {
    length: (node) => of(node).length,
    ink: (node) => of(node).ink,
    shown: (node) => of(node).shown,
    textBefore: (node) => before.get(node) ?? null
  }
}
