import type { Endpoint, OAuthProvider } from '../../../shared/providers.ts'
import { OFFICE_365_SMTP_HOST } from '../../mail/outlook-tls.ts'

// What the providers publish about their sign-in: addresses, scopes and ids.

/** Read, label and send over the Gmail API. */
export const GMAIL_API_SCOPE = 'https://www.googleapis.com/auth/gmail.modify'

/** Google's older permission for everything, over IMAP. */
export const LEGACY_GMAIL_SCOPE = 'https://mail.google.com/'

const OUTLOOK_IMAP_SCOPE = 'https://outlook.office.com/IMAP.AccessAsUser.All'
const OUTLOOK_SMTP_SCOPE = 'https://outlook.office.com/SMTP.Send'

export const GOOGLE_IDENTITY_SCOPES: readonly string[] = ['openid', 'email', 'profile']

/** What a mailbox asks for, in the order in which it is sent. */
export const OAUTH_SCOPES: Readonly<Record<OAuthProvider, readonly string[]>> = {
  gmail: ['openid', 'email', 'profile', GMAIL_API_SCOPE],
  outlook: ['openid', 'email', 'profile', 'offline_access', OUTLOOK_IMAP_SCOPE, OUTLOOK_SMTP_SCOPE]
}

/** What a mailbox can't do without. */
export const MAIL_SCOPES: Readonly<Record<OAuthProvider, readonly string[]>> = {
  gmail: [GMAIL_API_SCOPE],
  outlook: [OUTLOOK_IMAP_SCOPE, OUTLOOK_SMTP_SCOPE]
}

export const GOOGLE_ISSUERS: readonly string[] = ['https://accounts.google.com', 'accounts.google.com']

export const KEY_SETS: Readonly<Record<OAuthProvider, string>> = {
  gmail: 'https://www.googleapis.com/oauth2/v3/certs',
  outlook: 'https://login.microsoftonline.com/common/discovery/v2.0/keys'
}

/** The tenant of all personal Microsoft accounts. */
export const MICROSOFT_CONSUMER_TENANT = '9188040d-6c67-4c5b-b112-36a304b66dad'

/** Work and school mailboxes don't send through the server of the personal ones. */
export const OFFICE_365_SMTP: Endpoint = { host: OFFICE_365_SMTP_HOST, port: 587, secure: false }

export interface OAuthEndpoints {
  readonly authorization: string
  readonly token: string
}

export function oauthEndpoints(provider: OAuthProvider, tenant: string): OAuthEndpoints {
  if (provider === 'gmail') {
    return {
      authorization: 'https://accounts.google.com/o/oauth2/v2/auth',
      token: 'https://oauth2.googleapis.com/token'
    }
  }
  const platform = `https://login.microsoftonline.com/${encodeURIComponent(tenant)}/oauth2/v2.0`
  return { authorization: `${platform}/authorize`, token: `${platform}/token` }
}

export function microsoftIssuer(tenantId: string): string {
  return `https://login.microsoftonline.com/${tenantId}/v2.0`
}

export const providerName = (provider: OAuthProvider): string => (provider === 'gmail' ? 'Google' : 'Microsoft')
