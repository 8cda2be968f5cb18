const MEDIA_SCHEME = 'mail-media'

/** The address under which the main process fetches an image that the page may not load itself. */
export function mediaProxyUrl(address: string): string {
  const bytes = new TextEncoder().encode(address)
  const base64 = btoa(Array.from(bytes, (byte) => String.fromCharCode(byte)).join(''))
  return `${MEDIA_SCHEME}://image/${base64.replaceAll('+', '-').replaceAll('/', '_').replace(/=+$/, '')}`
}

/**
 * Images with plain http addresses are asked for over https first. Those that fail are tried once more
 * through the main process. Returns how to stop.
 */
export function retryFailedHttpImages(document: Document): () => void {
  const onError = ({ target }: Event) => {
    const node = target as Node | null
    if (node?.nodeName === 'IMG') retryThroughProxy(node as HTMLImageElement)
  }
  document.addEventListener('error', onError, true)
  for (const image of document.images) if (image.complete && image.naturalWidth === 0) retryThroughProxy(image)
  return () => document.removeEventListener('error', onError, true)
}

function retryThroughProxy(image: HTMLImageElement): void {
  const source = (image.getAttribute('src') ?? '').trim()
  if (/^http:\/\//i.test(source)) image.src = mediaProxyUrl(source)
}
