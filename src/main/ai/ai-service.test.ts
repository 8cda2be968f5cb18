/*
 * Runs AiService against two local HTTP servers, one playing the account service and one the
 * provider of an own key. Each test gets fresh servers, a fresh secrets folder and an empty list
 * of announcements, then drives the service through `enter` and `ask` and looks at three things:
 * who answered, what the servers received and what was announced unasked. The last tests check the
 * account client, address resolution, payload messages and streamed runs more directly.
 */
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest'
import { type AiProvider, startAiProvider } from '../../../e2e/servers/ai-provider.ts'
import { type AiServiceServer, SERVICE_PASSWORD, startAiService } from '../../../e2e/servers/ai-service.ts'
import { refusal } from '../../../e2e/servers/model.ts'
import type { AiAccount } from '../../bridge/ai-account.ts'
import { SecretStore } from '../storage/secret-store.ts'
import { ACCOUNT_PAYLOADS } from './account/account-payloads.ts'
import { signIn, signOut } from './account/sign-in.ts'
import { AiService } from './ai-service.ts'
import { AiUserError } from './errors.ts'
import { resolveServiceUrl } from './service-url.ts'
import { StreamedRuns } from './streamed-runs.ts'

const EMAIL = 'mara@mail.test'

let folder: string
let secrets: SecretStore
let service: AiServiceServer
let provider: AiProvider
let announced: AiAccount[]
let ai: AiService

/**
 * A second call acts as a restart: the new instance has no route in memory but reads the same
 * saved secrets.
 */
const start = () =>
  new AiService({
    secrets,
    serviceUrl: service.url,
    language: () => 'de',
    announce: (account) => announced.push(account)
  })
/**
 * The blanks and capitals are deliberate: `signIn` must bring the address into the form under
 * which the user was added.
 */
const enter = () => signIn(ai, { email: ' Mara@Mail.test ', password: SERVICE_PASSWORD })
/**
 * The last callback returns the reason as the answer, so a request that was held back shows up as
 * a value ('no-route', 'paused' or a `waitUntil`), while one that went out and failed rejects.
 */
const ask = (userRequested = false) =>
  ai.inBackground<unknown>(
    { userRequested },
    async (client) => (await client.complete({ messages: [], max_tokens: 1 }, { timeoutMs: 20_000 })).content,
    (reason) => reason
  )

beforeEach(async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  folder = mkdtempSync(join(tmpdir(), 'pelliwick-ai-'))
  secrets = new SecretStore(join(folder, 'secrets.json'), {
    // Stands in for the system's encryption: the text is stored as plain bytes and read back with
    // `String`.
    isAvailable: () => true,
    encrypt: (text) => Buffer.from(text),
    decrypt: String
  })
  service = await startAiService()
  provider = await startAiProvider()
  service.addUser(EMAIL)
  // Each server answers with its own name, so the result of `ask` tells which road was taken.
  service.model.answer = () => 'service'
  provider.model.answer = () => 'provider'
  announced = []
  // Has to come after the service is started and the store is made, since `start` reads both.
  ai = start()
})
afterEach(async () => {
  // Also undoes `setSystemTime`, so a moved clock doesn't leak into the next test.
  vi.useRealTimers()
  vi.restoreAllMocks()
  await Promise.all([service.stop(), provider.stop()])
  rmSync(folder, { recursive: true, force: true })
})

test('an own key answers before the session, also after a restart', async () => {
  expect(await ask()).toBe('no-route')
  await enter()
  expect(await ask()).toBe('service')
  expect(await ai.setOwnKey(provider.key)).toMatchObject({
    signedIn: true,
    email: EMAIL,
    ownKey: { keyHint: provider.key.apiKey.slice(-4) }
  })
  ai = start()
  expect(await ask()).toBe('provider')
  await ai.removeOwnKey()
  expect(await ask()).toBe('service')
  expect(await signOut(ai)).toEqual({ signedIn: false })
  // Nothing was announced, because each change here was asked for and went back to its caller. The
  // empty session map shows that signing out reached the service.
  expect([await ask(), service.sessions.size, announced]).toEqual(['no-route', 0, []])
})

test('a key that fails its test is not saved, and a saved one never goes to another address', async () => {
  const { apiKey, ...settings } = provider.key
  await expect(ai.setOwnKey({ ...settings, apiKey: 'wrong' })).rejects.toThrow('did not accept your API key')
  expect(await ask()).toBe('no-route')
  await ai.setOwnKey(provider.key)
  // No key is given, but the address differs only by the endpoint's path, its capitals and a
  // slash, so the saved key is used again.
  await ai.setOwnKey({ ...settings, model: 'large', baseUrl: `${settings.baseUrl}/Chat/Completions/` })
  expect(provider.requests.at(-1)).toMatchObject({ token: apiKey, body: { model: 'large' } })
  // Another address needs its key typed anew. The refusal comes before any request, as the empty
  // list below confirms.
  await expect(ai.setOwnKey({ ...settings, baseUrl: service.url })).rejects.toThrow('Enter your API key.')
  expect(service.requests).toEqual([])
})

test('saved records that can’t be trusted count as absent', async () => {
  // Plain http to a host elsewhere makes the saved key record unacceptable.
  secrets.set('ai:own-key', JSON.stringify({ ...provider.key, baseUrl: 'http://elsewhere.test/v1' }))
  // 'gold' is not a known plan, so the schema check yields null and the session counts as absent.
  secrets.set('ai:session', JSON.stringify({ token: 't', email: EMAIL, plan: 'gold' }))
  expect(await start().getAccount()).toEqual({ signedIn: false })
})

test('a used-up quota is told at once and rests the background, until the user succeeds or time has passed', async () => {
  await enter()
  // Keeps the account refresh hanging, which proves that the quota error below reaches the caller
  // without waiting for it.
  const me = Promise.withResolvers<Response>()
  service.route('GET /v1/me', () => me.promise)
  service.model.answer = () => refusal(402)
  await expect(ask()).rejects.toMatchObject({ kind: 'quota' })
  me.resolve(
    Response.json({
      user: { email: EMAIL, plan: 'pro' },
      quota: { limit: 5, used: 5, resets_at: '2031-01-01T00:00:00' }
    })
  )
  // Polled because the refresh runs on its own after the refusal. The reset time has no zone and
  // is expected to be read as UTC.
  await expect
    .poll(() => announced)
    .toMatchObject([{ plan: 'pro', quota: { used: 5, allowance: 5, credits: 0, resetsAt: Date.UTC(2031, 0) } }])
  expect(await ask()).toBe('paused')

  // Once the pause is over, the background may try again; the new refusal starts another pause.
  vi.setSystemTime(Date.now() + 15 * 60_000)
  await expect(ask()).rejects.toMatchObject({ kind: 'quota' })
  service.model.answer = () => 'again'
  // Evaluated in order: the background is still held back, the user's request goes out and
  // succeeds, and that lifts the pause for the third.
  expect([await ask(), await ask(true), await ask()]).toEqual(['paused', 'again', 'again'])
})

test('too many requests: the background waits as long as it is told, longer each time; the user never waits', async () => {
  // Only Date is faked, so sockets and request timeouts keep running. Starting at 0 makes each
  // `waitUntil` easy to read: 20 seconds give 20,000.
  vi.useFakeTimers({ toFake: ['Date'], now: 0 })
  await ai.setOwnKey(provider.key)
  const refuse = (headers = {}) => {
    provider.model.answer = () => Response.json({ error: 'Slow down.' }, { status: 429, headers })
  }
  refuse({ 'Retry-After': '20' })
  expect(await Promise.all([ask(), ask()])).toEqual([{ waitUntil: 20_000 }, { waitUntil: 20_000 }])
  await expect(ask(true)).rejects.toMatchObject({ kind: 'rate' })
  // The count stays the same across the next `ask`, so the wait is answered locally without a
  // request.
  const asked = provider.model.calls.length
  expect(await ask()).toEqual({ waitUntil: 20_000 })
  expect(provider.model.calls).toHaveLength(asked)

  vi.setSystemTime(20_000)
  // Without the header the wait is chosen here: a second refusal in a row costs 120 seconds, from
  // 20,000 to 140,000.
  refuse()
  expect(await ask()).toEqual({ waitUntil: 140_000 })
  provider.model.answer = () => 'again'
  expect(await ask(true)).toBe('again')
  vi.setSystemTime(140_000)
  expect(await ask()).toBe('again')
  // After successes the wait starts small again: 60 seconds, from 140,000 to 200,000.
  refuse()
  expect(await ask()).toEqual({ waitUntil: 200_000 })
  // Set before the key is saved, because `setOwnKey` tests the key with a request of its own. The
  // new key gets a new route, which doesn't inherit the wait until 200,000.
  provider.model.answer = () => 'another'
  await ai.setOwnKey({ ...provider.key, model: 'large' })
  expect(await ask()).toBe('another')
})

test('a refused session ends, a refused key only rests', async () => {
  await enter()
  // The service no longer knows the token, while the client still holds it.
  service.sessions.clear()
  await expect(ask()).rejects.toThrow('Your Pelliwick AI session has expired.')
  expect(announced).toEqual([{ signedIn: false }])
  await ai.setOwnKey(provider.key)
  provider.validKeys.clear()
  await expect(ask()).rejects.toMatchObject({ kind: 'auth' })
  // The key stays saved and its route is merely paused. The count of 1 is the sign-out from
  // before; a refused key announces nothing.
  expect([await ask(), (await ai.getAccount()).ownKey?.model, announced.length]).toEqual(['paused', 'small', 1])
})

test.each(['service', 'provider'] as const)(
  'a late refusal of the %s means nothing to who has come since',
  async (road) => {
    const { model } = road === 'service' ? service : provider
    const connect = road === 'service' ? enter : () => ai.setOwnKey(provider.key)
    await connect()
    const late = Promise.withResolvers<Response>()
    const asked = Promise.withResolvers<void>()
    // The first call installs a prompt answer for later ones and then hangs, so just the old
    // request stays open.
    model.answer = () => {
      model.answer = () => road
      asked.resolve()
      return late.promise
    }
    const old = ask()
    // Without this wait, the key test inside the second `connect` could be the call that hangs.
    await asked.promise
    await connect()
    late.resolve(refusal(401))
    await expect(old).rejects.toMatchObject({ kind: 'auth' })
    // The old caller still got its error, but the route's owner had changed meanwhile, so the
    // refusal neither paused nor signed out the new one. For the provider this holds even though
    // the same key was saved again.
    expect([await ask(), announced]).toEqual([road, []])
  }
)

test('a firewall’s page in the service’s place signs nobody out', async () => {
  await enter()
  // A function, since a response body can be read only once and two routes use it.
  const blocked = () => new Response('<html>Blocked</html>', { status: 403 })
  service.route('GET /v1/me', blocked)
  service.model.answer = blocked
  expect(await ai.getAccount()).toMatchObject({ signedIn: true, quota: null })
  await expect(ask()).rejects.toMatchObject({ kind: 'server' })
  expect(announced).toEqual([])
})

test('what was typed to sign in neither reaches the log nor another address', async () => {
  // The quotes are escaped in the JSON body, so masking has to find the password in that form as
  // well.
  const password = 'quoted "twice"'
  service.route('POST /v1/auth/login', ({ text }) => refusal(422, { message: `Can’t read ${text} of ${EMAIL}` }))
  await expect(signIn(ai, { email: EMAIL, password })).rejects.toMatchObject({
    detail: 'Can’t read {"email":"[key]","password":"[key]"} of [key]'
  })
  // A 307 keeps method and body, so following it would hand the password to the provider's server.
  const headers = { Location: `${provider.url}/v1/auth/login` }
  service.route('POST /v1/auth/login', () => new Response(null, { status: 307, headers }))
  await expect(enter()).rejects.toMatchObject({ kind: 'network' })
  expect(provider.requests).toEqual([])
})

test('offline, the account is shown as last seen and signing out works', async () => {
  await enter()
  // Changes the plan on the service alone; the `getAccount` that follows must save it for the
  // offline view.
  for (const user of service.sessions.values()) user.plan = 'ultra'
  await ai.getAccount()
  await service.stop()
  // A new instance can know 'ultra' only from the saved record. The quota is not part of that
  // record, hence null.
  expect(await start().getAccount()).toEqual({
    signedIn: true,
    email: EMAIL,
    plan: 'ultra',
    quota: null,
    hasPassword: true,
    google: false
  })
  await signOut(ai)
  // The logout call could not succeed, yet the saved session is gone.
  expect(start().currentSession()).toBeNull()
})

describe('the account client', () => {
  const price = { unit_amount: 900, currency: 'eur' }
  // The duration is 'once', so the 3 months mean nothing and are expected back as null.
  const terms = {
    code: 'FRIEND1',
    percent_off: 20,
    duration: 'once',
    duration_in_months: 3,
    applies_to: { memberships: true, credits: false }
  }

  test('reads billing', async () => {
    // 01:00 at an offset of +0100 is midnight UTC, the start of 2031; the offset has no colon on
    // purpose.
    const subscription = {
      plan: 'pro',
      status: 'active',
      cancel_at_period_end: false,
      current_period_end: '2031-01-01T01:00:00+0100',
      entitled: true
    }
    const credits = { balance: 1, packs: [{ id: 'price_1', tokens: 7, ...price }] }
    service.route('GET /v1/billing', () =>
      Response.json({
        enabled: true,
        prices: { pro: price, ultra: price },
        customer: true,
        subscription,
        credits,
        referral: { ...terms, uses: 2 }
      })
    )
    expect(await ai.accounts.billing('t')).toMatchObject({
      canManage: true,
      prices: { pro: { amount: 900, currency: 'eur' } },
      subscription: { periodEnd: Date.UTC(2031, 0), discount: null },
      credits: { packs: [{ id: 'price_1', tokens: 7, amount: 900 }] },
      referral: { percentOff: 20, durationInMonths: null, uses: 2 }
    })
    expect(service.requests[0]?.headers.get('Accept-Language')).toBe('de')
  })

  test('says what a service doesn’t offer', async () => {
    expect(await ai.accounts.prices()).toEqual({ available: false })
    await expect(ai.accounts.signInCode(EMAIL)).rejects.toThrow("Signing in with a code isn't available")
    await expect(ai.accounts.changePassword('t', 'a', 'b')).rejects.toThrow("Changing the password isn't available")
    // With the route in place, this 401 must be read as a wrong password and not as a missing
    // feature.
    service.route('POST /v1/auth/password', () => refusal(401, { code: 'invalid_credentials' }))
    await expect(ai.accounts.changePassword('t', 'a', 'b')).rejects.toThrow("The current password isn't right.")
  })

  // In turn: the wrong scheme, a host that merely begins like the right one, an added port and a
  // user name.
  test.each([
    'http://checkout.stripe.com/a',
    'https://checkout.stripe.com.evil.test/',
    'https://checkout.stripe.com:8443/',
    'https://me@checkout.stripe.com/'
  ])('takes %s for no payment page', async (url) => {
    service.route('POST /v1/billing/checkout', () => Response.json({ url }))
    await expect(ai.accounts.checkout('t', 'pro')).rejects.toMatchObject({ kind: 'bad-response' })
  })

  test('hands on the payment page’s address as it was checked, not as it was written', async () => {
    // The URL parser drops the blank, lowers the scheme, adds the slashes and turns the backslash
    // round.
    service.route('POST /v1/billing/checkout', () => Response.json({ url: ' HTTPS:checkout.stripe.com\\a' }))
    expect(await ai.accounts.checkout('t', 'pro')).toBe('https://checkout.stripe.com/a')
  })
})

// The last two rows differ only in `packaged`: plain http to a public host leaves a packaged build
// without a service, and an unpackaged one falls back to the local address.
test.each([
  [{}, true, 'https://built.test'],
  [{ PELLIWICK_API_URL: ' https://A.test/ ' }, true, 'https://a.test'],
  [{ PELLIWICK_API_URL: 'http://public.test' }, true, null],
  [{ PELLIWICK_API_URL: 'http://public.test' }, false, 'http://127.0.0.1:8000']
])('the service’s address for %j', (env, packaged, url) => {
  expect(resolveServiceUrl(env, { packaged, builtIn: 'https://built.test' })).toBe(url)
})

test('a refusal names the argument and the place in it', () => {
  // An omitted optional argument is filled in as undefined, whereas a blank one, as below, is
  // refused.
  expect(ACCOUNT_PAYLOADS.subscribe.safeParse(['pro'])).toEqual({ success: true, data: ['pro', undefined] })
  const refused = (message: RegExp) => ({ error: { issues: [{ message: expect.stringMatching(message) }] } })
  expect(ACCOUNT_PAYLOADS.subscribe.safeParse(['pro', '  '])).toMatchObject(refused(/^Invalid code: /))
  expect(ACCOUNT_PAYLOADS.signIn.safeParse([{ email: 'a', password: 'b' }])).toMatchObject(
    refused(/^Invalid sign-in details at email: /)
  )
})

test('a streamed run ends in one last event, and one that was replaced in none', async () => {
  const runs = new StreamedRuns('draft')
  const seen: object[] = []
  const emit = (event: object) => void seen.push(event)
  const gate = Promise.withResolvers<void>()
  // This run waits at the gate until another with the same id has replaced it; its 'late' text and
  // its 'done' must then vanish.
  const first = runs.start('a', emit, async ({ onDelta }) => {
    onDelta('early')
    await gate.promise
    onDelta('late')
    return { type: 'done' }
  })
  // The rejection becomes the error event, and `start` itself still fulfils.
  await runs.start('a', emit, () => Promise.reject(new AiUserError('No.')))
  gate.resolve()
  await first
  expect(seen).toEqual([
    { requestId: 'a', type: 'delta', text: 'early' },
    { requestId: 'a', type: 'error', message: 'No.' }
  ])
})
