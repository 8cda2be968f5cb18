import { safeFilename } from '../../shared/safe-filename.ts'

const IMAGE_EXTENSIONS: ReadonlyMap<string, string> = new Map([
  ['image/jpeg', 'jpg'],
  ['image/png', 'png'],
  ['image/gif', 'gif'],
  ['image/webp', 'webp'],
  ['image/svg+xml', 'svg']
])

const PICTURE_ENDING = /\.(?:a?png|avif|bmp|gif|hei[cf]|ico|jfif|jpe?g|svg|tiff?|webp)$/i

/** The name under which an image is offered for saving, from its address alone. */
export function imageFilename(address: string): string {
  const type = /^(?:data:|blob:[^#]*#)([^;,]*)/i.exec(address)?.[1]
  if (type !== undefined) {
    const extension = IMAGE_EXTENSIONS.get(type.toLowerCase())
    return extension ? `image.${extension}` : 'image'
  }
  const url = URL.parse(address)
  if (url?.protocol !== 'http:' && url?.protocol !== 'https:') return 'image'
  const name = safeFilename(decode(url.pathname.slice(url.pathname.lastIndexOf('/') + 1)))
  // What a name becomes that has nothing usable in it.
  if (name === 'attachment') return 'image'
  // The sender chose the address: any other ending goes, and so does one that would take its place.
  return PICTURE_ENDING.test(name) ? name : name.replace(/\..*/s, '').trimEnd()
}

function decode(segment: string): string {
  try {
    return decodeURIComponent(segment)
  } catch {
    return ''
  }
}
