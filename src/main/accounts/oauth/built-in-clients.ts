import type { OAuthProvider } from '../../../shared/providers.ts'
import type { OAuthClientConfig } from './oauth-client.ts'

// The build fills these in from its own configuration. A build without them knows no client of its own, and
// the user has to register one.
declare const __GOOGLE_CLIENT_ID__: string | undefined
declare const __GOOGLE_CLIENT_SECRET__: string | undefined
declare const __MICROSOFT_CLIENT_ID__: string | undefined

export type BuiltInClients = Readonly<Record<OAuthProvider, OAuthClientConfig | null>>

const googleClientId = typeof __GOOGLE_CLIENT_ID__ === 'string' ? __GOOGLE_CLIENT_ID__ : ''
const googleClientSecret = typeof __GOOGLE_CLIENT_SECRET__ === 'string' ? __GOOGLE_CLIENT_SECRET__ : ''
const MICROSOFT_DESKTOP_CLIENT_ID = typeof __MICROSOFT_CLIENT_ID__ === 'string' ? __MICROSOFT_CLIENT_ID__ : ''

/** The application's own Google client; the AI account always signs in with this one. */
export const PELLIWICK_GOOGLE_CLIENT = builtIn(googleClientId, googleClientSecret)

export const BUILT_IN_CLIENTS: BuiltInClients = {
  gmail: PELLIWICK_GOOGLE_CLIENT,
  outlook: builtIn(MICROSOFT_DESKTOP_CLIENT_ID)
}

function builtIn(clientId: string, clientSecret = ''): OAuthClientConfig | null {
  return clientId === '' ? null : { clientId, ...(clientSecret && { clientSecret }), tenant: 'common' }
}
