/** The address as a browser reads it, without the user name and password behind which its host could hide. */
export function linkTitle(address: string): string {
  const url = URL.parse(address)
  if (!url) return ''
  url.username = ''
  url.password = ''
  return url.href
}
