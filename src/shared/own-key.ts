import { parseApiUrl } from './api-url.ts'

export const OPENAI_API_URL = 'https://api.openai.com/v1'

export const MAX_AI_KEY_CHARS = 500
export const MAX_AI_MODEL_CHARS = 200
export const MAX_AI_BASE_URL_CHARS = 500

/** Printable ASCII without blanks: what can stand in a request's header. */
export const API_KEY_PATTERN = /^[\x21-\x7e]+$/

/** Of a shorter key, four characters would give too much away. */
const MIN_HINTED_KEY_CHARS = 12

export const AI_KEY_PROVIDERS = ['openai', 'custom'] as const
export type AiKeyProvider = (typeof AI_KEY_PROVIDERS)[number]

export interface OwnKeyInput {
  readonly provider: AiKeyProvider
  readonly baseUrl?: string
  readonly model: string
  /** Absent keeps the saved key. */
  readonly apiKey?: string
}

/** The user's own key as it is saved. */
export type OwnKeyConfig = Required<OwnKeyInput>

type KeyAddress = Pick<OwnKeyConfig, 'provider' | 'baseUrl'>

/** Providers document the address with and without its endpoint; both mean the same. */
export function parseProviderUrl(raw: string): string | null {
  return parseApiUrl(raw)?.replace(/\/chat\/completions$/i, '') ?? null
}

export function ownKeyAddress({ provider, baseUrl = '' }: Pick<OwnKeyInput, 'provider' | 'baseUrl'>): string | null {
  return provider === 'openai' ? OPENAI_API_URL : parseProviderUrl(baseUrl)
}

/** What keeps the form from being saved. A saved key is never taken along to another address. */
export function ownKeyProblem(input: OwnKeyInput, saved: KeyAddress | null | undefined): string | null {
  const address = ownKeyAddress(input)
  if (address === null)
    return 'Enter the provider’s base URL starting with https:// (http:// works only for this computer).'
  if (input.model.trim() === '') return 'Enter the model to use.'
  const apiKey = input.apiKey?.trim()
  if (!apiKey) return saved?.provider === input.provider && saved.baseUrl === address ? null : 'Enter your API key.'
  return API_KEY_PATTERN.test(apiKey)
    ? null
    : 'That does not look like an API key: it has spaces or unusual characters in it.'
}

export function aiKeyHint(apiKey: string): string {
  return apiKey.length >= MIN_HINTED_KEY_CHARS ? apiKey.slice(-4) : ''
}

export function aiProviderName({ provider, baseUrl }: KeyAddress): string {
  return provider === 'openai' ? 'OpenAI' : (URL.parse(baseUrl)?.host ?? baseUrl)
}
