import { aiProviderName, type OwnKeyConfig } from '../../../shared/own-key.ts'
import { shortenText, squashWhitespace } from '../../../shared/text.ts'
import { type AiErrorKind, ServiceError } from '../errors.ts'
import type { ErrorFields } from '../json.ts'
import { SERVICE_MESSAGES } from '../service-errors.ts'
import type { ChatWire } from './chat.ts'

const SETTINGS = 'Settings → Subscription'
const MAX_PROVIDER_MESSAGE_CHARS = 240

type Provider = Omit<OwnKeyConfig, 'apiKey'>

/** How the failures of a user's own provider are sorted and worded. */
export function providerErrors(
  key: Provider
): Pick<ChatWire, 'apiError' | 'networkError' | 'timeoutError' | 'badResponse' | 'badAnswer'> {
  const name = aiProviderName(key)
  const custom = key.provider === 'custom'
  return {
    apiError(fields) {
      const { message: detail, ...details } = fields
      const kind = kindOf(fields)
      return new ServiceError(kind, sentenceFor(kind, fields, key), { ...details, detail })
    },
    networkError(detail) {
      const check = custom ? `your internet connection and the base URL in ${SETTINGS}` : 'your internet connection'
      return new ServiceError('network', `Could not reach ${name}. Check ${check}.`, { detail })
    },
    timeoutError: () => new ServiceError('timeout', tookTooLong(name)),
    badResponse() {
      const advice = custom ? ` Check the base URL in ${SETTINGS}.` : ''
      // No 'bad-response': that is held against the mail.
      return new ServiceError('server', `${name} sent an answer Pelliwick could not read.${advice}`)
    },
    badAnswer: () =>
      new ServiceError('bad-response', `${name} sent an answer Pelliwick could not read. Please try again.`)
  }
}

function kindOf({ status, code, message = '' }: ErrorFields): AiErrorKind {
  if (status === 401 || code === 'invalid_api_key' || /incorrect api key|api key not valid/i.test(message))
    return 'auth'
  // A limit by the minute may be told in the words of an empty balance, but then with a time.
  if (status === 429 && /retry in \d/i.test(message)) return 'rate'
  // Before the rate limit: several providers answer an empty balance with 429.
  if (status === 402 || code === 'insufficient_quota') return 'quota'
  if (/insufficient (?:balance|quota|credit)|exceeded your current quota/i.test(message)) return 'quota'
  if (status === 429) return 'rate'
  if (code === 'content_filter' || code === 'content_policy_violation') return 'filter'
  if (code === 'context_length_exceeded' || /context (?:length|window)|too many tokens/i.test(message)) return 'input'
  if (status === 408 || status === 504) return 'timeout'
  if (status === 503 || status === 529) return 'busy'
  return status >= 500 ? 'server' : 'other'
}

function sentenceFor(kind: AiErrorKind, fields: ErrorFields, key: Provider): string {
  const { status, code, message = '', movedTo } = fields
  const name = aiProviderName(key)
  if (movedTo)
    return `${name} has moved to ${shortenText(movedTo, MAX_PROVIDER_MESSAGE_CHARS)}. Check the base URL in ${SETTINGS}.`
  const said = shortenText(squashWhitespace(message), MAX_PROVIDER_MESSAGE_CHARS)
  switch (kind) {
    case 'auth':
      return `${name} did not accept your API key. Check the key in ${SETTINGS}.`
    case 'quota':
      return `Your ${name} account has no credit left. Add credit there, or remove the key in ${SETTINGS} to use Pelliwick AI.`
    case 'rate':
      return `${name} is limiting requests for your key${said ? `: ${said}` : '. Try again shortly.'}`
    case 'filter':
      return SERVICE_MESSAGES.filter
    case 'input':
      return 'This is too long for the model. Try it with a shorter email or less text.'
    case 'timeout':
      return tookTooLong(name)
    case 'busy':
      return `${name} is busy right now. Try again shortly.`
    case 'server':
      return `${name} is having trouble right now. Please try again in a moment.`
  }
  // Some answer an address that they don't know with 200 and these words.
  if (status !== 404 && !/unexpected endpoint/i.test(said))
    return said ? `${name} refused the request: ${said}` : `${name} returned an error (HTTP ${status}).`
  return code === 'model_not_found' || /model/i.test(said) || key.provider === 'openai'
    ? `${name} has no model named “${key.model}” for this key. Check the model in ${SETTINGS}.`
    : `${name} did not recognize the address Pelliwick called. Check the base URL in ${SETTINGS}.`
}

function tookTooLong(name: string): string {
  return `${name} took too long to respond. Please try again.`
}
