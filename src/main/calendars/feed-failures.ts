/*
 * Holds the sentences a user reads when a calendar can't be downloaded, and picks among them by
 * status code or by the text that came instead of a calendar. `download-feed.ts` throws them as
 * user-facing errors. Where Google's answer may mean a private calendar, the wording points to the
 * secret address instead.
 */
import { GOOGLE_SECRET_ADDRESS_HINT } from '../../shared/calendar/calendar-url.ts'

export const TIMEOUT_MESSAGE = 'The calendar server took too long to answer. Try again later.'
export const UNREACHABLE_MESSAGE =
  'Pelliwick couldn’t reach the calendar server. Check the address and your internet connection.'
export const BROKEN_OFF_MESSAGE = 'The calendar download stopped before it finished. Try again.'
/**
 * Also the source of the default byte limit, 16 × 1024 × 1024 = 16,777,216, so the limit and the
 * sentence below change together.
 */
export const MAX_FEED_MIB = 16
export const TOO_LARGE_MESSAGE = `This calendar is too large for Pelliwick (over ${MAX_FEED_MIB} MB).`

/**
 * Called only for statuses outside 200 to 299.
 */
export function statusMessage(status: number, fromGoogle: boolean): string {
  if (status === 401 || status === 403) {
    return fromGoogle
      ? `Google Calendar won’t share this calendar at this address. If it isn’t public, use its secret address. ${GOOGLE_SECRET_ADDRESS_HINT}`
      : 'The calendar server refused this address. For a private calendar, ask for an address that gives access to it.'
  }
  if (status === 404 || status === 410) {
    return fromGoogle
      ? `Google Calendar has no calendar at this address. It may be private, or its secret address may have been reset. ${GOOGLE_SECRET_ADDRESS_HINT}`
      : 'There’s no calendar at this address. Check the address, or ask for a new one.'
  }
  if (status === 429) return 'The calendar server is busy. Try again in a few minutes.'
  // 503 is put down to a problem at the server, while 418 is merely reported by its number.
  return status >= 500
    ? `The calendar server had a problem (error ${status}). Try again later.`
    : `The calendar server answered with error ${status}.`
}

export function notCalendarMessage(text: string, fromGoogle: boolean): string {
  if (fromGoogle) return `This address doesn’t lead to a calendar feed. ${GOOGLE_SECRET_ADDRESS_HINT}`
  // Expects text without leading blanks, which the caller has cut. The `\b` keeps longer tag names
  // out: `<head>` matches, `<header>` doesn't.
  return /^<(?:!doctype html|html|head|body)\b/i.test(text)
    ? 'This address leads to a web page, not to a calendar. Look for a link labelled iCal, ICS or webcal, or one that ends in .ics.'
    : 'This address didn’t return a calendar. Calendar feeds are .ics files, often behind links labelled iCal or webcal.'
}
