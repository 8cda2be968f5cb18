/*
 * Runs OAuthService against an identity provider that the tests start themselves, with a plain
 * fetch in the browser's place. A test sets provider.user to choose who signs in and pushes
 * functions to nextTokenAnswers to alter or replace a token answer. Both registrations are saved
 * before each test, and account "a" is written straight into the store where a test needs a
 * connected mailbox. The tests then look at the grant or message that comes out, the number of
 * token requests and what the store holds.
 */
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { type IdentityProvider, startIdentityProvider } from '../../../../e2e/servers/identity-provider.ts'
import { routeNames } from '../../../../e2e/servers/names.ts'
import { SecretStore } from '../../storage/secret-store.ts'
import type { OAuthGrant } from '../credentials.ts'
import { type OAuthOptions, OAuthService } from './oauth-service.ts'

const ANN = { email: 'Ann@gmail.com', name: 'Ann Lee' }
const GMAIL_SCOPE = 'https://www.googleapis.com/auth/gmail.modify'
const WORK_TENANT = '11111111-2222-3333-4444-555555555555'
/**
 * The same id as MICROSOFT_CONSUMER_TENANT in oauth-providers.ts; the two have to stay equal.
 */
const PERSONAL_TENANT = '9188040d-6c67-4c5b-b112-36a304b66dad'

let provider: IdentityProvider
// One provider serves all tests. beforeEach resets its user but neither nextTokenAnswers nor
// tokenRequests, so a test should use up the answers it pushes and compare request counts with an
// earlier count.
beforeAll(async () => {
  provider = await startIdentityProvider(ANN)
  routeNames(provider.names)
})
afterAll(() => provider.stop())

let folder: string
let secrets: SecretStore
/** What the browser showed last. */
let page: Promise<string>
/**
 * Returns as soon as the request is under way and leaves the page in `page`. fetch follows
 * redirects, so the text that arrives in the end is that of the application's own callback page.
 */
const browse = async (url: string) => {
  page = fetch(url).then((response) => response.text())
}
/**
 * Each call makes a new service over the same store. A registration saved through one is seen by
 * the next, because OAuthConfig reads the store afresh.
 */
const service = (options: OAuthOptions = {}) => new OAuthService(secrets, { openExternal: browse, ...options })
/**
 * Hands the grant back, so that connect() resolves to the grant itself.
 */
const accept = async (grant: OAuthGrant) => grant

beforeEach(() => {
  provider.user = ANN
  folder = mkdtempSync(join(tmpdir(), 'pelliwick-oauth-'))
  secrets = new SecretStore(join(folder, 'secrets.json'), {
    isAvailable: () => true,
    encrypt: (text) => Buffer.from(text),
    decrypt: (bytes) => bytes.toString()
  })
  // A saved registration comes before the environment, so OAuth variables set on the machine don't
  // change the outcome.
  service().config.set({ provider: 'gmail', clientId: 'google-client', clientSecret: 'google-secret' })
  service().config.set({ provider: 'outlook', clientId: 'microsoft-client' })
})
afterEach(() => {
  rmSync(folder, { recursive: true, force: true })
  vi.restoreAllMocks()
})

test('a Gmail mailbox is connected in the browser', async () => {
  const opened = vi.fn(browse)
  const grant = await service({ openExternal: opened, now: () => 1000 }).connect(
    { provider: 'gmail', email: 'ann@gmail.com' },
    accept
  )
  expect(grant).toEqual({
    provider: 'gmail',
    email: 'Ann@gmail.com',
    displayName: 'Ann Lee',
    tokens: {
      provider: 'gmail',
      clientId: 'google-client',
      clientSecret: 'google-secret',
      tenant: 'common',
      accessToken: expect.any(String),
      refreshToken: expect.any(String),
      expiresAt: 3_600_000,
      grantedScopes: ['openid', 'email', 'profile', GMAIL_SCOPE]
    }
  })
  const query = new URL(opened.mock.calls[0]?.[0] ?? '').searchParams
  expect([query.get('prompt'), query.get('login_hint')]).toEqual(['consent select_account', 'ann@gmail.com'])
  // 43 characters is the length of 32 bytes in URL-safe base64 without padding.
  expect(query.get('state')).toMatch(/^[\w-]{43}$/)
  expect(await page).toContain('Browser authorization received. Return to Pelliwick')
})

const WORK = { email: 'ann@uni.edu', claims: { tid: WORK_TENANT } }
const PERSONAL = { email: 'ann@outlook.com' }
const UNVERIFIED = 'The sign-in identity could not be verified. Please try again.'
// The last column is the SMTP host of the grant or the message of the failure; undefined means
// that the grant names no SMTP server. The tenant in capitals shows that ids are compared without
// regard to case, and the last row that a `tid` of 'common' isn't accepted as an organization's
// id.
test.each([
  ['common', WORK, 'smtp.office365.com'],
  ['common', PERSONAL, undefined],
  ['organizations', WORK, 'smtp.office365.com'],
  ['organizations', PERSONAL, UNVERIFIED],
  ['consumers', PERSONAL, undefined],
  ['consumers', WORK, UNVERIFIED],
  [WORK_TENANT.toUpperCase(), WORK, 'smtp.office365.com'],
  [PERSONAL_TENANT, WORK, UNVERIFIED],
  ['uni.edu', { ...WORK, claims: { tid: 'common' } }, UNVERIFIED]
])('Microsoft, tenant %s, %j: %s', async (tenant, user, outcome) => {
  provider.user = user
  const oauth = service()
  oauth.config.set({ provider: 'outlook', clientId: 'microsoft-client', tenant })
  // Success and failure both become a plain value here, so one expectation serves either kind of
  // row.
  const connected = oauth.connect({ provider: 'outlook' }, accept).then(
    ({ smtp }) => smtp?.host,
    (error: Error) => error.message
  )
  expect(await connected).toBe(outcome)
})

/**
 * Without arguments it passes the provider's answer on unchanged, for rows that only alter the
 * claims.
 */
const drop =
  (...fields: readonly string[]) =>
  (answer: Record<string, unknown>) =>
    Response.json(Object.fromEntries(Object.entries(answer).filter(([field]) => !fields.includes(field))))
const change = (fields: object) => (answer: object) => Response.json({ ...answer, ...fields })
/**
 * Ignores the real answer and gives an OAuth error code with status 400.
 */
const refuse = (error: string) => () => Response.json({ error }, { status: 400 })

// Each row breaks one thing: the second column alters the token answer, the third the claims of
// the identity. The `nbf` row puts the start of validity 3600 seconds ahead of the real clock,
// which has a message of its own, since a wrong clock is something the user can mend.
test.each([
  ['a refresh token', drop('refresh_token'), {}, 'Offline mail access was not granted.'],
  ['an identity', drop('id_token'), {}, 'The provider did not return a sign-in identity.'],
  ['a real identity', change({ id_token: 'e30.e30.e30' }), {}, UNVERIFIED],
  ['a clock that is nearly right', drop(), { nbf: Date.now() / 1000 + 3600 }, "Check this computer's date and time."],
  ['a verified address', drop(), { email_verified: false }, UNVERIFIED],
  ['the right nonce', drop(), { nonce: 'another' }, UNVERIFIED],
  ['an address', drop(), { email: 'ann' }, 'The provider did not return a mailbox address.'],
  ['all permissions', change({ scope: 'openid' }), {}, 'Mail permissions are missing.'],
  [
    'the new permission',
    change({ scope: `${GMAIL_SCOPE} https://mail.google.com/` }),
    {},
    'Google returned the previous'
  ],
  ['a token that ends', drop('expires_in'), {}, 'The provider returned an invalid authorization response.'],
  ['JSON', () => new Response('<html>'), {}, 'Could not reach the sign-in provider.'],
  ['a known client', refuse('invalid_client'), {}, 'The sign-in app configuration was rejected.'],
  ['a good word', refuse('other'), {}, 'The provider rejected mail authorization.']
])('without %s no mailbox is connected', async (_what, answer, claims, message) => {
  provider.user = { ...ANN, claims }
  provider.nextTokenAnswers.push(answer)
  const complete = vi.fn(accept)
  await expect(service().connect({ provider: 'gmail' }, complete)).rejects.toThrow(message)
  // A grant that fails a check must not reach the code that would keep it.
  expect(complete).not.toHaveBeenCalled()
})

test('another address than the typed one is refused, and one sign-in runs at a time', async () => {
  const oauth = service()
  const first = oauth.connect({ provider: 'gmail', email: 'bob@gmail.com' }, accept)
  // The first sign-in isn't awaited yet, so it still holds the browser when the second one asks.
  await expect(oauth.connect({ provider: 'outlook' }, accept)).rejects.toThrow('Another sign-in is in progress.')
  await expect(first).rejects.toThrow('You signed in with a different email address.')
  // That this sign-in gets as far as being declined shows that the failed one before it has let go
  // of the browser.
  provider.user = { ...ANN, declines: true }
  await expect(oauth.connect({ provider: 'gmail' }, accept)).rejects.toThrow('Mail access was declined.')
})

test('a cancel wins over the failure it causes, the time-out over the cancel', async () => {
  // An opener that never settles keeps the sign-in waiting until it is cancelled.
  const waiting = service({ openExternal: () => new Promise(() => {}) })
  const cancelled = waiting.connect({ provider: 'gmail' }, accept)
  waiting.cancelGoogleSignIn()
  waiting.cancel()
  await expect(cancelled).rejects.toThrow(/^Sign-in was cancelled\.$/)

  const exchanging = service()
  // The cancel arrives during the token exchange, and the refusal after it. Without precedence for
  // the cancel, the user would read that the app configuration was rejected.
  provider.nextTokenAnswers.push(() => {
    exchanging.cancel()
    return refuse('invalid_client')()
  })
  await expect(exchanging.connect({ provider: 'gmail' }, accept)).rejects.toThrow(/^Sign-in was cancelled\.$/)

  // Nothing is opened, so no callback comes and the 20 ms run out.
  const slow = service({ openExternal: async () => {}, timeoutMs: 20 })
  await expect(slow.connect({ provider: 'gmail' }, accept)).rejects.toThrow('Sign-in timed out. Please try again.')
})

test('Google tells who the user is; a newer sign-in takes the place of a waiting one', async () => {
  const client = { clientId: 'built-in', tenant: 'common' }
  let opens = 0
  // The first address is dropped, which leaves that sign-in waiting; later ones are really
  // fetched.
  const oauth = service({ openExternal: async (url) => (opens++ === 0 ? undefined : browse(url)) })
  const first = oauth.signInWithGoogle(client)
  const second = oauth.signInWithGoogle(client, 'ann@gmail.com')
  await expect(first).rejects.toThrow(/^Sign-in was cancelled\.$/)
  // Here the address comes in lower case, unlike the one in a mailbox's grant.
  expect(await second).toEqual({ idToken: expect.any(String), email: 'ann@gmail.com', expiresAt: expect.any(Number) })
  expect(await page).toContain('Google sign-in received.')
})

/** Connects Ann's mailbox as account "a" and lets its token end at the given time. */
async function connected(oauth: OAuthService, expiresAt: number) {
  const { tokens } = await oauth.connect({ provider: 'gmail' }, accept)
  const record = { ...tokens, expiresAt }
  // Writes the record without calling invalidate(), so a test decides for itself whether the
  // service is told of the change.
  secrets.set('account:a:oauth', JSON.stringify(record))
  return record
}

test('a token is refreshed in its last minute, once for all who ask', async () => {
  const oauth = service({ now: () => 1000 })
  // With the clock at 1000 this leaves 60,001 ms, just over a minute, and the stored token is
  // handed out as it is.
  const { accessToken } = await connected(oauth, 61_001)
  expect(await oauth.getAccessToken('a')).toBe(accessToken)

  // Exactly 60,000 ms are left now, which already counts as the last minute.
  const before = await connected(oauth, 61_000)
  const requests = provider.tokenRequests.length
  // An answer to a refresh may leave the scopes out; those granted before must then stay in the
  // record, as the last expectation checks.
  provider.nextTokenAnswers.push(drop('scope'))
  const [one, two] = await Promise.all([oauth.getAccessToken('a'), oauth.getAccessToken('a')])
  expect(provider.tokenRequests.length).toBe(requests + 1)
  expect([one, provider.ownerOf(one)]).toEqual([two, ANN.email])
  expect(oauth.readTokens('a')).toEqual({ ...before, accessToken: one, expiresAt: 3_600_000 })
})

// Each change happens while the token request is under way. In the first row the service is told
// by invalidate(); in the second it isn't, so the change has to be noticed from the stored record.
// An expiry of 9e15 lies so far ahead that the new grant needs no refresh.
test.each([
  ['replaced', (oauth: OAuthService) => connected(oauth, 9e15).then(() => oauth.invalidate('a'))],
  ['replaced a moment ago', (oauth: OAuthService) => connected(oauth, 9e15)],
  ['removed', async () => secrets.delete('account:a:oauth')]
])('a refresh is not saved over a grant that was %s meanwhile', async (_how, meanwhile) => {
  const oauth = service()
  await connected(oauth, 0)
  let stored: string | null = null
  provider.nextTokenAnswers.push(async (answer) => {
    await meanwhile(oauth)
    // Taken after the change and before the answer goes out, so a later write by the refresh would
    // show as a difference.
    stored = secrets.get('account:a:oauth')
    return Response.json(answer)
  })
  await expect(oauth.getAccessToken('a')).rejects.toThrow('The account authorization changed. Please try again.')
  expect(secrets.get('account:a:oauth')).toBe(stored)
})

test('a refused token is replaced once, and a new one that can’t be stored is used all the same', async () => {
  const oauth = service()
  const { accessToken } = await connected(oauth, 9e15)
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  // Has to come after connected(), which writes to the store itself.
  vi.spyOn(secrets, 'set').mockImplementation(() => {
    throw new Error('No space left on device')
  })
  const requests = provider.tokenRequests.length
  const renewed = await oauth.getAccessToken('a', accessToken)
  expect(renewed).not.toBe(accessToken)
  // The store still holds the old token, so the new one can only come from memory. Naming the
  // refused token a second time must not start another request, since it has already been
  // replaced.
  expect([await oauth.getAccessToken('a', accessToken), await oauth.getAccessToken('a')]).toEqual([renewed, renewed])
  expect(provider.tokenRequests.length).toBe(requests + 1)
})

test('a revoked or outdated grant asks for a new sign-in', async () => {
  const oauth = service()
  await connected(oauth, 0)
  provider.nextTokenAnswers.push(refuse('invalid_grant'))
  await expect(oauth.getAccessToken('a')).rejects.toThrow('Mail authorization expired or was revoked.')
  // The provider would answer now, but isn't asked again.
  await expect(oauth.getAccessToken('a')).rejects.toThrow('Mail authorization expired or was revoked.')
  // Written before scopes were kept.
  secrets.set('account:a:oauth', JSON.stringify({ ...oauth.readTokens('a'), grantedScopes: undefined }))
  // JSON.stringify leaves out a field that is undefined, so the record was stored without any
  // grantedScopes.
  await expect(oauth.getAccessToken('a')).rejects.toThrow('Reconnect this Gmail account in Settings → Account')
  await expect(oauth.getAccessToken('b')).rejects.toThrow('Saved mail authorization is missing.')
})

test('a connected mailbox proves who the user is, for the client it was connected with', async () => {
  const oauth = service()
  await connected(oauth, 9e15)
  expect(await oauth.googleIdToken('a', 'google-client')).toMatchObject({ email: 'ann@gmail.com' })
  // A different client gives null, although the mailbox itself is still in order.
  expect(await oauth.googleIdToken('a', 'built-in')).toBeNull()
  const warning = vi.spyOn(console, 'warn').mockImplementation(() => {})
  provider.nextTokenAnswers.push(refuse('invalid_grant'))
  expect(await oauth.googleIdToken('a', 'google-client')).toBeNull()
  // The log line carries the user-facing message as its reason and nothing of the provider's
  // answer.
  expect(warning.mock.calls[0]?.[0]).toMatch(
    /^\[oauth\] No Google identity from a connected mailbox \(Mail auth.*\); using the browser\.$/
  )
})
