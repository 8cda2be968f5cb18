import { createHash, randomUUID } from 'node:crypto'
import { exportJWK, generateKeyPair, type JWTPayload, SignJWT } from 'jose'
import type { Names } from './names.ts'
import { startSecureServer } from './secure-server.ts'

/** Who sits at the browser, and what they do there. */
export interface SignInUser {
  readonly email: string
  readonly name?: string
  /** Refuses the consent. */
  readonly declines?: boolean
  /** Claims that differ from the usual ones. */
  readonly claims?: JWTPayload
}

export interface IdentityProvider {
  /** The addresses of Google's and Microsoft's sign-in that lead here. */
  readonly names: Names
  /** Where mail servers ask whose token it is, which stands at the end. */
  readonly tokenInfo: string
  /** Change it to let somebody else sign in. */
  user: SignInUser
  /** What the token endpoint says next, one each, made from the answer that it would have given. */
  readonly nextTokenAnswers: ((answer: Record<string, unknown>) => Response | Promise<Response>)[]
  /** What was posted to the token endpoint, oldest first. */
  readonly tokenRequests: readonly Readonly<Record<string, string>>[]
  /** Whose access token this is; undefined once it was revoked. */
  ownerOf(accessToken: string): string | undefined
  /** Every access token given so far stops working. */
  revokeAccessTokens(): void
  stop(): Promise<void>
}

const GOOGLE = 'accounts.google.com'
const MICROSOFT = 'login.microsoftonline.com'
const CONSUMER_TENANT = '9188040d-6c67-4c5b-b112-36a304b66dad'

interface Authorization {
  readonly query: URLSearchParams
  readonly user: SignInUser
}

/** Google's and Microsoft's sign-in in one: authorization pages, token endpoints and published keys. */
export async function startIdentityProvider(user: SignInUser): Promise<IdentityProvider> {
  const { privateKey, publicKey } = await generateKeyPair('RS256')
  const key = { ...(await exportJWK(publicKey)), kid: 'one', alg: 'RS256', use: 'sig' }
  const codes = new Map<string, Authorization>()
  const grants = new Map<string, Authorization>()
  const owners = new Map<string, string>()
  const tokenRequests: Record<string, string>[] = []

  const idToken = ({ query, user: { email, name, claims } }: Authorization, issuer: string, nonce: string | null) =>
    new SignJWT({
      sub: `subject of ${email}`,
      email,
      name: name ?? email,
      ...(nonce !== null && { nonce }),
      ...(issuer.includes(MICROSOFT) ? { tid: CONSUMER_TENANT } : { email_verified: true }),
      ...claims
    })
      .setProtectedHeader({ alg: 'RS256', kid: key.kid })
      .setIssuer(issuer.replace('{tid}', String(claims?.tid ?? CONSUMER_TENANT)))
      .setAudience(query.get('client_id') ?? '')
      .setIssuedAt()
      .setExpirationTime('1h')
      .sign(privateKey)

  /** What the browser is told: back to the program, with a code or a refusal. */
  const authorize = ({ searchParams: query, hostname }: URL): Response => {
    const redirect = new URL(query.get('redirect_uri') ?? '')
    const local = hostname === GOOGLE ? '127.0.0.1' : 'localhost'
    const complete = query.get('response_type') === 'code' && query.get('code_challenge_method') === 'S256'
    if (!complete || redirect.hostname !== local) return new Response('Bad request', { status: 400 })
    redirect.searchParams.set('state', query.get('state') ?? '')
    if (provider.user.declines) redirect.searchParams.set('error', 'access_denied')
    else {
      const code = randomUUID()
      codes.set(code, { query, user: provider.user })
      redirect.searchParams.set('code', code)
    }
    return new Response(null, { status: 302, headers: { Location: redirect.href } })
  }

  const issueTokens = async (form: Readonly<Record<string, string>>, issuer: string): Promise<Response> => {
    const refusal = Response.json({ error: 'invalid_grant' }, { status: 400 })
    const { code = '', refresh_token: refreshToken = randomUUID() } = form
    const byCode = form.grant_type === 'authorization_code'
    const authorization = byCode ? codes.get(code) : grants.get(refreshToken)
    codes.delete(code)
    if (!authorization) return refusal
    const { query, user: owner } = authorization
    if (form.client_id !== query.get('client_id')) return refusal
    const challenge = createHash('sha256')
      .update(form.code_verifier ?? '')
      .digest('base64url')
    const proven = challenge === query.get('code_challenge') && form.redirect_uri === query.get('redirect_uri')
    if (byCode && !proven) return refusal

    const accessToken = randomUUID()
    owners.set(accessToken, owner.email)
    grants.set(refreshToken, authorization)
    const scopes = query.get('scope') ?? ''
    const offline = query.get('access_type') === 'offline' || scopes.includes('offline_access')
    const answer = {
      access_token: accessToken,
      token_type: 'Bearer',
      expires_in: 3599,
      scope: scopes,
      id_token: await idToken(authorization, issuer, byCode ? query.get('nonce') : null),
      ...(byCode && offline && { refresh_token: refreshToken })
    }
    return provider.nextTokenAnswers.shift()?.(answer) ?? Response.json(answer)
  }

  const server = await startSecureServer(async (request) => {
    const url = new URL(request.url)
    const google = url.hostname !== MICROSOFT
    if (url.pathname === '/oauth2/v3/certs' || url.pathname.endsWith('/discovery/v2.0/keys')) {
      return Response.json({ keys: [key] })
    }
    // How a mail server finds out whose token it was given.
    if (url.pathname === '/tokeninfo') {
      const email = owners.get(url.searchParams.get('access_token') ?? '')
      return email === undefined ? new Response('{}', { status: 400 }) : Response.json({ email })
    }
    if (request.method === 'GET') return authorize(url)
    const form = Object.fromEntries(new URLSearchParams(await request.text()))
    tokenRequests.push(form)
    return issueTokens(form, google ? `https://${GOOGLE}` : `https://${MICROSOFT}/{tid}/v2.0`)
  })

  const provider: IdentityProvider = {
    names: Object.fromEntries(
      [GOOGLE, 'oauth2.googleapis.com', 'www.googleapis.com', MICROSOFT].map((name) => [`${name}:443`, server.port])
    ),
    tokenInfo: `https://localhost:${server.port}/tokeninfo?access_token=`,
    user,
    nextTokenAnswers: [],
    tokenRequests,
    ownerOf: (accessToken) => owners.get(accessToken),
    revokeAccessTokens: () => owners.clear(),
    stop: () => server.stop()
  }
  return provider
}
