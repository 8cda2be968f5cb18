import { safeFilename } from '../../shared/safe-filename.ts'

const IMAGE_EXTENSIONS: ReadonlyMap<string, string> = new Map([
  ['image/jpeg', 'jpg'],
  ['image/png', 'png'],
  ['image/gif', 'gif'],
  ['image/webp', 'webp'],
  ['image/svg+xml', 'svg']
])

/** The name under which an image is offered for saving, from its address alone. */
export function imageFilename(address: string): string {
  const dataType = /^data:([^;,]*)/i.exec(address)?.[1]
  if (dataType !== undefined) {
    const extension = IMAGE_EXTENSIONS.get(dataType.toLowerCase())
    return extension ? `image.${extension}` : 'image'
  }
  const url = URL.parse(address)
  if (url?.protocol !== 'http:' && url?.protocol !== 'https:') return 'image'
  const name = safeFilename(decode(url.pathname.slice(url.pathname.lastIndexOf('/') + 1)))
  // What a name becomes that has nothing usable in it.
  return name === 'attachment' ? 'image' : name
}

function decode(segment: string): string {
  try {
    return decodeURIComponent(segment)
  } catch {
    return ''
  }
}
