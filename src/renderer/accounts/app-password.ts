import type { ProviderKind } from '../../shared/providers.ts'

const GOOGLE_APP_PASSWORD = /^[a-z]{16}$/i

/**
 * Google shows an app password in four groups and refuses it with the blanks between them. Every other
 * password goes as it was typed, blanks included.
 */
export function passwordToSend(provider: ProviderKind, typed: string): string {
  if (provider !== 'gmail') return typed
  const letters = typed.replaceAll(/\s/g, '')
  return GOOGLE_APP_PASSWORD.test(letters) ? letters : typed
}
