const FROM_THE_RIGHT = /[\p{Script=Arabic}\p{Script=Hebrew}]/u

/** Finding the direction of a line takes the browser the square of its length. */
const MAX_CHARS = 200_000

/** Lists stay out of it: their bullets can't follow. */
const OWN_WAY = ':where(:is(p,div,td,th,h1,h2,h3,h4):not(li *)){unicode-bidi:plaintext}'

/**
 * Where a mail says nothing of directions, each line runs the way of its own script. From the left, an Arabic sentence
 * that names something in English would have its halves swapped.
 */
export function directLines(body: Element): void {
  const text = body.textContent
  if (text.length > MAX_CHARS || !FROM_THE_RIGHT.test(text) || saysDirection(body, text)) return
  body.appendChild(body.ownerDocument.createElement('style')).textContent = OWN_WAY
}

/** The text has the style sheets in it. */
function saysDirection(body: Element, text: string): boolean {
  return (
    body.closest('[dir]') !== null ||
    body.querySelector('[dir],[style*="direction"]') !== null ||
    text.includes('direction:')
  )
}
