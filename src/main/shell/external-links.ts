import { shell } from 'electron'

const EXTERNAL_PROTOCOLS: readonly string[] = ['https:', 'http:', 'mailto:']
export const MAX_EXTERNAL_URL_CHARS = 4096

export function isSafeExternalUrl(value: unknown): value is string {
  if (typeof value !== 'string' || value.length > MAX_EXTERNAL_URL_CHARS) return false
  const url = URL.parse(value)
  return url !== null && EXTERNAL_PROTOCOLS.includes(url.protocol)
}

/** Opens a web or mail link with the system's own program; anything else is ignored. */
export function openExternal(url: string): void {
  if (!isSafeExternalUrl(url)) return
  shell.openExternal(url).catch((error: unknown) => console.error('[app] could not open a link:', error))
}
