import { ABSENT_ATTRIBUTE } from './mail-style.ts'

/** Marks the images that are hidden, not fetched yet or broken, so that their place and words stand in for them. */
export function markAbsentImages(document: Document, canLoad: (address: string) => boolean, signal: AbortSignal): void {
  for (const image of document.images) {
    image.toggleAttribute(ABSENT_ATTRIBUTE, image.complete ? image.naturalWidth === 0 : !canLoad(image.src))
  }
  const follow = ({ type, target }: Event) => {
    const element = target as Element | null
    if (element?.nodeName === 'IMG') element.toggleAttribute(ABSENT_ATTRIBUTE, type === 'error')
  }
  for (const type of ['load', 'error']) document.addEventListener(type, follow, { capture: true, signal })
}
