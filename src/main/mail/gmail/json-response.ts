import { UserFacingError } from '../../../shared/user-facing-error.ts'
import { GMAIL_ERROR_REASONS, type GmailErrorReason, INVALID_RESPONSE_MESSAGE } from './gmail-errors.ts'

export const RESPONSE_TOO_LARGE_MESSAGE = 'This mail response is too large to open here.'

const MAX_ERROR_JSON_BYTES = 64 * 1024
const MAX_REASONS = 100

/** Reads an answer without ever holding more of it than allowed. `onData` hears of every piece that arrives. */
export async function readJson(response: Response, maxBytes: number, onData: () => void = () => {}): Promise<unknown> {
  if (Number(response.headers.get('Content-Length')) > maxBytes) {
    await response.body?.cancel()
    throw new UserFacingError(RESPONSE_TOO_LARGE_MESSAGE)
  }
  if (!response.body) throw new UserFacingError('Google returned an empty mail response. Please try again.')
  const chunks: Uint8Array[] = []
  let received = 0
  for await (const chunk of response.body) {
    onData()
    received += chunk.byteLength
    // Leaving the loop cancels the rest.
    if (received > maxBytes) throw new UserFacingError(RESPONSE_TOO_LARGE_MESSAGE)
    chunks.push(chunk)
  }
  try {
    return JSON.parse(Buffer.concat(chunks).toString('utf8'))
  } catch {
    throw new UserFacingError(INVALID_RESPONSE_MESSAGE)
  }
}

/** Why the API refused, where it says so in a way that we know. */
export async function readErrorReason(response: Response): Promise<GmailErrorReason | undefined> {
  try {
    const body = await readJson(response, MAX_ERROR_JSON_BYTES)
    const errors = field(field(body, 'error'), 'errors')
    if (!Array.isArray(errors)) return undefined
    const reasons = errors.slice(0, MAX_REASONS).map((error) => field(error, 'reason'))
    return GMAIL_ERROR_REASONS.find((reason) => reasons.includes(reason))
  } catch {
    return undefined
  }
}

function field(value: unknown, name: string): unknown {
  return typeof value === 'object' && value !== null ? Reflect.get(value, name) : undefined
}
