import { z } from 'zod'
import type { MailAccount } from '../../shared/mail-account.ts'
import { REAL_PROVIDERS, sameEndpoint } from '../../shared/providers.ts'
import { endpointSchema } from './account-input.ts'

/** An account as it stands in the settings file, which the user may have edited. */
export const accountSchema = z.object({
  id: z.string().min(1),
  email: z.string().min(1),
  displayName: z.string(),
  label: z.string().exactOptional(),
  provider: z.enum([...REAL_PROVIDERS, 'demo']),
  imap: endpointSchema,
  smtp: endpointSchema,
  username: z.string().min(1),
  authType: z.enum(['password', 'oauth2']).exactOptional(),
  mailTransport: z.enum(['imap', 'gmail-api']).exactOptional(),
  createdAt: z.number()
}) satisfies z.ZodType<MailAccount>

export const passwordKey = (accountId: string): string => `account:${accountId}:password`
export const oauthTokenKey = (accountId: string): string => `account:${accountId}:oauth`

export function usesOAuth(account: MailAccount): boolean {
  return account.authType === 'oauth2'
}

/** Whether both records sign in to the same servers in the same way; names don't count. */
export function sameSignIn(a: MailAccount, b: MailAccount): boolean {
  return (
    a.username === b.username &&
    a.authType === b.authType &&
    a.mailTransport === b.mailTransport &&
    sameEndpoint(a.imap, b.imap) &&
    sameEndpoint(a.smtp, b.smtp)
  )
}
