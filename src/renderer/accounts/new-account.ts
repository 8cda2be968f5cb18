/*
 * Turns the typed fields into the request that adds an account, or into a sentence for the user.
 * The checks run in order and the first failure is returned, so a caller tells the two apart by
 * `typeof`.
 */
import type { AddAccountInput } from '../../bridge/accounts.ts'
import { isValidEmail, nameFromEmail } from '../../shared/email-address.ts'
import { isImapProvider, type RealProvider } from '../../shared/providers.ts'
import { passwordToSend } from './app-password.ts'
import { INVALID_SERVERS_MESSAGE, type ServerDraft, toEndpoints } from './server-draft.ts'

export interface AccountFields {
  readonly email: string
  /** The sender name. */
  readonly name: string
  readonly password: string
  /** The login name, where it isn't the address. */
  readonly username: string
}

/** The account to add, or what is wrong with the fields. */
export function buildInput(
  provider: RealProvider,
  fields: AccountFields,
  servers: ServerDraft
): AddAccountInput | string {
  const email = fields.email.trim()
  if (!isValidEmail(email)) return 'Enter a valid email address.'
  // Compared untrimmed, so a password of spaces gets past this check.
  if (fields.password === '') return 'Enter the password or app password.'
  const input: AddAccountInput = {
    email,
    displayName: fields.name.trim() || nameFromEmail(email),
    password: passwordToSend(provider, fields.password),
    provider
  }
  // Other providers need no servers, so their server draft and username are ignored.
  if (!isImapProvider(provider)) return input

  const endpoints = toEndpoints(servers)
  if (!endpoints) return INVALID_SERVERS_MESSAGE
  const username = fields.username.trim()
  // An empty username spreads nothing, which leaves the key out altogether.
  return { ...input, ...endpoints, ...(username && { username }) }
}
