export const MEDIA_SCHEME = 'mail-media'

const PROXY_ADDRESS = /^mail-media:\/\/image\/([\w-]+)$/

/** The address that a proxy address stands for, or null when it is none. */
export function mediaProxyTarget(proxyAddress: string): string | null {
  const encoded = PROXY_ADDRESS.exec(proxyAddress)?.[1]
  if (encoded === undefined || encoded.length % 4 === 1) return null
  try {
    return new TextDecoder('utf-8', { fatal: true, ignoreBOM: true }).decode(Buffer.from(encoded, 'base64url'))
  } catch {
    return null
  }
}
