/*
 * Brings a typed calendar address into one form, or says why it can't be used. The text is checked
 * first, then parsed, then tested for scheme and credentials; only an address that passes has its
 * Google or Outlook page link turned into a feed link. `checkedUrl` throws the same message
 * instead of returning it.
 */
import { UserFacingError } from '../user-facing-error.ts'

export const MAX_CALENDAR_URL_LENGTH = 4096

export const GOOGLE_SECRET_ADDRESS_HINT =
  'In Google Calendar, open Settings, choose the calendar under “Settings for my calendars”, and copy “Secret address in iCal format” from “Integrate calendar”.'

const GOOGLE_CALENDAR_HOST = 'calendar.google.com'
const GOOGLE_HOSTS: readonly string[] = [GOOGLE_CALENDAR_HOST, 'www.google.com']
const OUTLOOK_HOSTS: readonly string[] = ['outlook.office365.com', 'outlook.office.com', 'outlook.live.com']

const TOO_LONG = { error: 'This address is too long.' }
const NO_ADDRESS = { error: 'Enter a calendar address such as https://… or webcal://….' }

/** The feed's address, or what to tell the user about it. */
export type CalendarUrl = { readonly url: string } | { readonly error: string }

/** One spelling for each feed, however its address was typed; links to well-known pages become their feeds. */
export function normalizeCalendarUrl(text: string): CalendarUrl {
  const typed = text.trim()
  if (typed === '') return { error: 'Enter the calendar’s address.' }
  if (typed.length > MAX_CALENDAR_URL_LENGTH) return TOO_LONG

  // The slashes are required, or `club.example:443` would pass for an address with the scheme
  // `club.example`.
  const hasScheme = /^[a-z][a-z\d+.-]*:\/\//i.test(typed)
  // Replaced in the text, because a parsed URL ignores a change of `protocol` from webcal to
  // https.
  const url = URL.parse(hasScheme ? typed.replace(/^webcals?:/i, 'https:') : `https://${typed}`)
  if (!url) return NO_ADDRESS
  if (url.protocol !== 'https:' && url.protocol !== 'http:') {
    return { error: 'Enter a calendar address that starts with https://, http:// or webcal://.' }
  }
  if (url.username !== '' || url.password !== '') {
    return {
      error: 'Remove the user name and password from the address. Pelliwick doesn’t sign in to calendar servers.'
    }
  }

  // The fragment is never sent to a server, so it can't tell two feeds apart.
  url.hash = ''
  if (isGoogleCalendarHost(url.hostname) && url.pathname.startsWith('/calendar')) return googleFeed(url)
  if (OUTLOOK_HOSTS.includes(url.hostname)) url.pathname = url.pathname.replace(/(?<=\/calendar)\.html$/i, '.ics')
  // Measured again, because percent-encoding can make the address longer than what was typed.
  return url.href.length > MAX_CALENDAR_URL_LENGTH ? TOO_LONG : { url: url.href }
}

/** The same for those who can't go on with a wrong address. */
export function checkedUrl(text: string): string {
  const result = normalizeCalendarUrl(text)
  if ('error' in result) throw new UserFacingError(result.error)
  return result.url
}

export function isGoogleCalendarHost(host: string): boolean {
  return GOOGLE_HOSTS.includes(host.toLowerCase())
}

function googleFeed(url: URL): CalendarUrl {
  if (url.pathname.startsWith('/calendar/ical/')) return { url: url.href }
  const source = url.pathname.startsWith('/calendar/embed') && url.searchParams.get('src')?.trim()
  return source
    ? { url: `https://${GOOGLE_CALENDAR_HOST}/calendar/ical/${encodeURIComponent(source)}/public/basic.ics` }
    : { error: `This is a link to a Google Calendar page, not to a calendar feed. ${GOOGLE_SECRET_ADDRESS_HINT}` }
}
