import type { Insight, SummaryLink } from '../../../shared/insight.ts'
import { normalizeText } from '../../../shared/secrets/normalize-text.ts'
import { linkHost, linkKey } from '../../../shared/web-links.ts'
import { isWebAddress, type MailLinks } from './mail-links.ts'

const MAX_SUMMARY_LINKS = 4

/** An address in brackets, right after the words that it belongs to. */
const LINK_REF = /[ \t]?(?:\[(https?:\/\/[^\s\]]{1,2048})\]|<(https?:\/\/[^\s>]{1,2048})>)/gi

/** A site as people write it, or a file: only the ending tells them apart. */
const SITE_OR_FILE = /(?<![\p{L}\p{N}.-])(?:[\p{L}\p{N}-]+\.)+(?:\p{L}{2,}|xn--[a-z\d-]+)(?![\p{L}\p{N}-])/giu
const FILE =
  /\.(?:pdf|docx?|xlsx?|pptx?|od[tsp]|rtf|txt|csv|ics|vcf|eml|jpe?g|png|gif|webp|heic|svg|mp[34]|mov|zip|html?|js|json|xml|exe|dmg|apk|epub)$/i

/** Whether the mail's links have to be read for its summary at all. */
export function hasSummaryLinks({ links, summary }: Pick<Insight, 'links' | 'summary'>): boolean {
  return links.length > 0 || summary.some((line) => /[[<]https?:\/\//i.test(line))
}

/** A summary line as it is shown. */
export function stripLinkRefs(text: string): string {
  return text.replace(LINK_REF, '')
}

/** The links below a summary: only those that the mail itself holds, whatever the AI says. */
export function summaryLinks(
  insight: Pick<Insight, 'links' | 'summary'>,
  mailLinks: MailLinks
): readonly SummaryLink[] {
  const picked = insight.links.filter(({ url }) => isWebAddress(url) && mailLinks.has(linkKey(url)))
  const referenced = insight.summary.flatMap((line) => referencedLinks(line, mailLinks))
  const links = new Map<string, SummaryLink>()
  for (const link of [...picked, ...referenced]) {
    const key = linkKey(link.url)
    if (!links.has(key)) links.set(key, link)
  }
  return [...links.values()].slice(0, MAX_SUMMARY_LINKS).map(withHonestLabel)
}

/** Whoever reads "bank.example" on a link expects to get there. */
function withHonestLabel({ label, url }: SummaryLink): SummaryLink {
  const host = linkHost(url)
  const names = (normalizeText(label).match(SITE_OR_FILE) ?? []).filter((name) => !FILE.test(name))
  const isHonest = names
    .map((name) => linkHost(`https://${name}`))
    .every((site) => isWithin(site, host) || isWithin(host, site))
  return { label: isHonest ? label : host, url }
}

function isWithin(host: string, site: string): boolean {
  return host === site || host.endsWith(`.${site}`)
}

function referencedLinks(line: string, mailLinks: MailLinks): readonly SummaryLink[] {
  return Array.from(line.matchAll(LINK_REF)).flatMap(({ 1: square, 2: angle, index }) => {
    const url = square ?? angle ?? ''
    const labels = mailLinks.get(linkKey(url))
    return labels ? [{ url, label: trailingLabel(line.slice(0, index), labels) ?? labels[0] ?? linkHost(url) }] : []
  })
}

/** The longest of the texts that the line ends with, if it begins where a word does. */
function trailingLabel(line: string, labels: readonly string[]): string | undefined {
  const lowered = line.toLowerCase()
  return labels
    .filter((label) => {
      const start = line.length - label.length
      return lowered.endsWith(label.toLowerCase()) && !/[\p{L}\p{N}]$/u.test(line.slice(0, Math.max(0, start)))
    })
    .reduce<string | undefined>(
      (longest, label) => (longest === undefined || label.length > longest.length ? label : longest),
      undefined
    )
}
