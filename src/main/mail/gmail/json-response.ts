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

export interface Refusal {
  readonly reason?: GmailErrorReason
  /** The account has sent all the mail that it may for some hours. Its reason is that of any rate limit. */
  readonly sendingLimit?: true
}

/** Why the API refused, where it says so in a way that we know. */
export async function readRefusal(response: Response): Promise<Refusal> {
  const error = field(await readJson(response, MAX_ERROR_JSON_BYTES).catch(() => undefined), 'error')
  const [errors, message] = [field(error, 'errors'), field(error, 'message')]
  const reasons = Array.isArray(errors) ? errors.slice(0, MAX_REASONS).map((each) => field(each, 'reason')) : []
  const reason = GMAIL_ERROR_REASONS.find((known) => reasons.includes(known))
  return {
    ...(reason && { reason }),
    ...(typeof message === 'string' && message.includes('(Mail sending)') && { sendingLimit: true })
  }
}

function field(value: unknown, name: string): unknown {
  return typeof value === 'object' && value !== null ? Reflect.get(value, name) : undefined
}
