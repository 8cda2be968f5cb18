import { createHash, timingSafeEqual } from 'node:crypto'

const LOOPBACK_HOSTS: readonly string[] = ['127.0.0.1', 'localhost', '[::1]']

/** A web page whose own name was made to lead to this computer still sends that name. */
export function isLoopbackHost(host: string | undefined, port: number): boolean {
  return LOOPBACK_HOSTS.some((name) => `${name}:${port}` === host?.toLowerCase())
}

/** Only browsers send an origin, and editors that are built on one, under a scheme of their own. */
export function isAllowedOrigin(origin: string | undefined): boolean {
  if (origin === undefined) return true
  const url = URL.parse(origin)
  if (!url) return false
  return (url.protocol !== 'http:' && url.protocol !== 'https:') || LOOPBACK_HOSTS.includes(url.hostname)
}

export function hasToken(authorization: string | undefined, token: string | null): boolean {
  const presented = /^Bearer[ \t]+(\S+)[ \t]*$/i.exec(authorization ?? '')?.[1]
  // Digests are of one length, so the comparison takes the same time whatever was sent.
  return !!token && presented !== undefined && timingSafeEqual(digest(presented), digest(token))
}

function digest(text: string): Buffer {
  return createHash('sha256').update(text).digest()
}
