import { linkTitle } from '../../kit/link-title.ts'

const LINK = ':is(a, area)[*|href]'
const SVG_NAMESPACE = 'http://www.w3.org/2000/svg'

/** Lets the tooltip of each link tell where it leads, in place of what the mail says about that. */
export function titleLinks(body: Element): void {
  for (const title of body.querySelectorAll(`${LINK} title`)) title.remove()
  for (const titled of body.querySelectorAll(`${LINK}, ${LINK} [*|title]`)) {
    titled.removeAttribute('title')
    titled.removeAttribute('xlink:title')
  }
  for (const link of body.querySelectorAll(LINK)) {
    const title = linkTitle(addressOf(link) ?? '')
    if (title === '') continue
    link.setAttribute('title', title)
    if (link.namespaceURI !== SVG_NAMESPACE) continue
    // In a drawing only an element gives a tooltip.
    link.appendChild(body.ownerDocument.createElementNS(SVG_NAMESPACE, 'title')).textContent = title
  }
}

export function addressOf(link: Element): string | null {
  return link.getAttribute('href') ?? link.getAttribute('xlink:href')
}
