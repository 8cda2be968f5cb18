import { ENDS_ADDRESS } from '../web-links.ts'
import type { ContentLine } from './calendar-lines.ts'

export const MAX_URL_CHARS = 2048

const MEETING_HOSTS: ReadonlySet<string> = new Set([
  'meet.google.com',
  'zoom.us',
  'teams.microsoft.com',
  'teams.live.com',
  'webex.com'
])
/** Services that give each customer a host of their own. */
const MEETING_HOST_SUFFIXES = ['.zoom.us', '.webex.com']

const LINK = new RegExp(`https://[^\\s<>"'\\\\${ENDS_ADDRESS}]+`, 'gi')
/** What belongs to the sentence around a link rather than to the link. */
const TRAILING_PUNCTUATION = ')].,;:!?'

export function isMeetingUrl(link: string): boolean {
  if (link.length > MAX_URL_CHARS) return false
  const url = URL.parse(link)
  if (url?.protocol !== 'https:') return false
  const host = url.hostname.toLowerCase()
  return MEETING_HOSTS.has(host) || MEETING_HOST_SUFFIXES.some((suffix) => host.endsWith(suffix))
}

/** Where an event is held online: in a property of its own, else in its location, else in its description. */
export function findMeetingUrl(
  event: readonly ContentLine[],
  location?: string,
  description?: string
): string | undefined {
  const properties = ['X-GOOGLE-CONFERENCE', 'URL'].map((name) =>
    event.find((line) => line.name === name)?.value.trim()
  )
  return (
    properties.find((link) => link !== undefined && isMeetingUrl(link)) ??
    meetingUrlIn(location) ??
    meetingUrlIn(description)
  )
}

function meetingUrlIn(text = ''): string | undefined {
  return (text.match(LINK) ?? []).values().map(trimPunctuation).map(withoutRedirect).find(isMeetingUrl)
}

/** Google and Exchange lead links in descriptions through their own servers, and so would hide the meeting. */
function withoutRedirect(link: string): string {
  if (isMeetingUrl(link)) return link
  const parameters = URL.parse(link)?.searchParams
  return parameters?.get('url') ?? parameters?.get('q') ?? link
}

function trimPunctuation(link: string): string {
  let end = link.length
  while (TRAILING_PUNCTUATION.includes(link.charAt(end - 1)) && end > 0) end--
  return link.slice(0, end)
}
