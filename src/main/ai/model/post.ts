const MAX_REDIRECTS = 3

/**
 * Posts, and follows a redirect only where the same request may go on to the same host. `fetch` would turn it into a
 * GET after a 301 or 302, and carry the mail along to any host after a 307.
 */
export async function post(address: string, request: RequestInit, redirects = 0): Promise<Response> {
  const response = await fetch(address, { ...request, method: 'POST', redirect: 'manual' })
  const target = newAddress(response)
  const { host, protocol } = new URL(address)
  const isSafe = target?.host === host && [protocol, 'https:'].includes(target.protocol)
  if (!isSafe || (response.status !== 307 && response.status !== 308) || redirects === MAX_REDIRECTS) return response
  await response.body?.cancel()
  return post(target.href, request, redirects + 1)
}

/** Where a redirect leads. */
export function newAddress({ status, headers, url }: Response): URL | null {
  return status >= 300 && status < 400 ? URL.parse(headers.get('Location') ?? '', url) : null
}
