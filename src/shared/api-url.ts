const LOOPBACK_HOSTS: readonly string[] = ['localhost', '127.0.0.1', '[::1]']

/**
 * The one rule for every service address that can be configured: https, or http on this computer,
 * and nothing beyond a path. Answers it without a trailing slash, or null.
 */
export function parseApiUrl(raw: string): string | null {
  const url = URL.parse(raw.trim())
  if (!url) return null
  const encrypted = url.protocol === 'https:'
  const local = url.protocol === 'http:' && LOOPBACK_HOSTS.includes(url.hostname)
  if (!encrypted && !local) return null
  // An empty query or fragment leaves no trace in `search` and `hash`, only in the address.
  if (url.username || url.password || /[?#]/.test(url.href)) return null
  return `${url.origin}${url.pathname}`.replace(/\/+$/, '')
}
