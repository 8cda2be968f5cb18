import { cutText } from '../../shared/text.ts'

const MAX_ERROR_MESSAGE_CHARS = 220

/** What an updater's failure comes down to for the user. */
const KNOWN_FAILURES = [
  {
    // A bad certificate is no matter of the connection, and its own words say more.
    sign: /ERR_INTERNET_DISCONNECTED|ENOTFOUND|ECONNREFUSED|ECONNRESET|ETIMEDOUT|EAI_AGAIN|ERR_NETWORK|socket hang up|net::ERR_(?!CERT_)/i,
    message: 'Could not reach the update server. Check your internet connection and try again.'
  },
  {
    sign: /\b404\b|Cannot find latest/i,
    message: 'No published update metadata was found on the update server yet.'
  },
  {
    sign: /sha512 checksum mismatch|signature/i,
    message: 'The downloaded update did not pass integrity verification.'
  }
] as const

/** One sentence for a failed check or download. */
export function cleanUpdateError(failure: unknown): string {
  const message = failure instanceof Error ? failure.message : String(failure ?? '')
  const firstLine = message.split('\n').find((line) => line.trim() !== '')
  if (firstLine === undefined) return 'Could not check for updates.'
  const known = KNOWN_FAILURES.find(({ sign }) => sign.test(message))
  if (known) return known.message
  const sentence = firstLine.trim().replace(/\s+/g, ' ')
  return sentence.length > MAX_ERROR_MESSAGE_CHARS ? `${cutText(sentence, MAX_ERROR_MESSAGE_CHARS - 1)}…` : sentence
}
