const CID_LINK = /\bcid:([^'"\s)>]{1,256})/gi

/** A Content-ID in the one form in which links and parts are compared. */
export function normalizeCid(cid: string): string {
  const bare = cid.trim().replace(/^</, '').replace(/>$/, '')
  try {
    return decodeURIComponent(bare).toLowerCase()
  } catch {
    return bare.toLowerCase()
  }
}

/** The parts that the HTML links to, each once, in the order in which they appear. */
export function cidLinks(html: string): string[] {
  return [...new Set(Array.from(html.matchAll(CID_LINK), ([, cid]) => normalizeCid(cid ?? '')))]
}

/** Replaces each link for which `replacement` has an answer. */
export function replaceCidLinks(text: string, replacement: (cid: string) => string | undefined): string {
  return text.replace(CID_LINK, (link, cid: string) => replacement(normalizeCid(cid)) ?? link)
}
