/*
 * Sends a single HTTP request to the account service and turns the outcome into a checked answer
 * or a thrown error. The exchange fetches status and text under one deadline; the caller's schema
 * then decides whether a successful answer is usable. Refusals, timeouts, network failures and
 * malformed answers each get their own error from the service-errors helpers.
 */
import type { Schema } from '../../../shared/validation.ts'
import { Deadline } from '../../deadline.ts'
import { AiUserError, networkDetail } from '../errors.ts'
import { errorFieldsIn, isForeignAnswer, parseJson } from '../json.ts'
import { serviceApiError, serviceBadResponse, serviceNetworkError, serviceTimeoutError } from '../service-errors.ts'

export const NOT_CONFIGURED_MESSAGE =
  'Pelliwick AI is not set up in this build. Set PELLIWICK_API_URL to the service address.'

const ACCOUNT_TIMEOUT_MS = 10_000

export interface ServiceSettings {
  /** Null when this build has no service. */
  readonly baseUrl: string | null
  /** The language in which the service writes its mails. */
  readonly language?: () => string
  readonly timeoutMs?: number
}

export interface ServiceRequest {
  readonly method: 'GET' | 'POST'
  readonly path: string
  readonly token?: string
  readonly body?: object
}

/** One request, never repeated: most of them send a mail or make something. */
export async function requestService<Answer>(
  settings: ServiceSettings,
  request: ServiceRequest,
  schema: Schema<Answer>
): Promise<Answer> {
  const { ok, status, text } = await exchange(settings, request)
  const json = parseJson(text)
  if (!ok) {
    const refusal = errorFieldsIn(json, status, ...secretsOf(request))
    // Text in which no error fields are found, such as a proxy's HTML page, still yields an error
    // with the status, marked by whether the answer looks foreign.
    throw serviceApiError(refusal ?? { status, isForeign: isForeignAnswer(text) })
  }
  const answer = schema.safeParse(json)
  if (!answer.success) throw serviceBadResponse()
  return answer.data
}

/** A promo code is none: its refusal names it to the user. */
function secretsOf({ path, token = '', body = {} }: ServiceRequest): readonly string[] {
  // For a login body, both the email and the password count as secrets, so a refusal that echoes
  // them can be masked.
  const typed = path.startsWith('/v1/auth/') ? Object.values(body).filter((value) => typeof value === 'string') : []
  return [token, ...typed]
}

async function exchange(
  { baseUrl, language, timeoutMs = ACCOUNT_TIMEOUT_MS }: ServiceSettings,
  { method, path, token, body }: ServiceRequest
) {
  if (baseUrl === null) throw new AiUserError(NOT_CONFIGURED_MESSAGE)
  // A locale such as "de" passes the pattern below; "de_DE" doesn't, and the header is then left
  // out.
  const locale = language?.().trim() ?? ''
  const deadline = new Deadline(timeoutMs)
  try {
    const response = await fetch(baseUrl + path, {
      method,
      headers: {
        ...(token && { Authorization: `Bearer ${token}` }),
        ...(body && { 'Content-Type': 'application/json' }),
        ...(/^[A-Za-z\d-]{1,35}$/.test(locale) && { 'Accept-Language': locale })
      },
      ...(body && { body: JSON.stringify(body) }),
      // Passwords and tokens are for this address alone.
      redirect: 'error',
      signal: deadline.signal
    })
    // Awaiting the text inside the try keeps the body under the deadline, too.
    return { ok: response.ok, status: response.status, text: await response.text() }
  } catch (error) {
    // An aborted fetch and a broken connection both land here; only the deadline tells them apart.
    throw deadline.expired ? serviceTimeoutError() : serviceNetworkError(networkDetail(error, token))
  } finally {
    deadline.disarm()
  }
}
