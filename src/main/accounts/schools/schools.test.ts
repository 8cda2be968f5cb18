/*
 * Tests school mail discovery at three levels: parsing documents built from small templates, the
 * discoverer with a fake fetch and a clock set by hand, and the real download against a local
 * HTTPS server. The discoverer and its cache are shared by the tests, so the clock jumps ahead
 * before each one. The server records what reaches it, which lets tests tell a refusal before
 * sending from a failed answer.
 */
import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { routeNames } from '../../../../e2e/servers/names.ts'
import { type SecureServer, startSecureServer } from '../../../../e2e/servers/secure-server.ts'
import { SCHOOL_DIRECTORY } from '../../../shared/schools.ts'
import { parseSchoolAutoconfig } from './autoconfig.ts'
import { fetchPublicSchoolConfig, isPublicIpv4, validDomain } from './public-config.ts'
import { createSchoolMailDiscoverer } from './school-discovery.ts'

interface ServerOptions {
  readonly host?: string
  readonly port?: string
  readonly socket?: string
  readonly username?: string
  readonly authentication?: readonly string[]
}

/**
 * The defaults describe a usable server for any domain, so a test names just what it changes.
 */
const server = (
  element: string,
  type: string,
  {
    host = `${type}.%EMAILDOMAIN%`,
    port = '993',
    socket = 'SSL',
    username = '%EMAILADDRESS%',
    authentication = ['password-cleartext']
  }: ServerOptions
) =>
  `<${element} type="${type}"><hostname>${host}</hostname><port>${port}</port><socketType>${socket}</socketType>` +
  `<username>${username}</username>${authentication.map((each) => `<authentication>${each}</authentication>`).join('')}` +
  `</${element}>`

const imap = (options: ServerOptions = {}) => server('incomingServer', 'imap', options)
const smtp = (options: ServerOptions = {}) => server('outgoingServer', 'smtp', options)
/**
 * The escaped ampersand in the display name shows whether entities are decoded.
 */
const document = (servers: string, domain = 'uni.edu') =>
  `<?xml version="1.0"?><clientConfig version="1.1"><emailProvider id="uni"><domain>${domain}</domain>` +
  `<displayName>Uni &amp; more</displayName>${servers}</emailProvider></clientConfig>`

const both = (options: ServerOptions) => imap(options) + smtp(options)
const GOOGLE = imap({ host: 'imap.gmail.com' }) + smtp({ host: 'smtp.gmail.com' })

test('a document tells how the domain’s mail is reached', () => {
  // The POP3 server comes first and has to be skipped. "starttls" in lower case must still be
  // recognized, and it gives `secure: false`.
  const xml = document(server('incomingServer', 'pop3', {}) + imap() + smtp({ port: '587', socket: 'starttls' }))
  expect(parseSchoolAutoconfig(xml, 'Uni.edu', 'https://source', '2026-01-02')).toEqual({
    id: 'autoconfig:uni.edu',
    label: 'Uni & more',
    domains: ['uni.edu'],
    imap: { host: 'imap.uni.edu', port: 993, secure: true },
    smtp: { host: 'smtp.uni.edu', port: 587, secure: false },
    username: '%EMAILADDRESS%',
    authentication: 'password',
    sourceUrl: 'https://source',
    verifiedAt: '2026-01-02'
  })
})

// The third column is the sign-in kind, followed by the OAuth provider if there is one, or
// `undefined` where no pair is left. In "the better of two", the IMAP server with the fixed login
// "x" comes first and is unsupported, so the second one must win. In "too much", the spaces alone
// fill the limit of 131,072 bytes and the document goes over it.
test.each([
  ['Google’s servers with a password', document(GOOGLE), 'oauth2 gmail'],
  ['another provider’s OAuth', document(both({ authentication: ['oauth2', 'password-cleartext'] })), 'unsupported'],
  ['login names that differ', document(imap() + smtp({ username: '%EMAILLOCALPART%' })), 'unsupported'],
  ['a login of the school’s own', document(both({ username: '%LOGIN%' })), 'unsupported'],
  ['the better of two', document(imap({ username: 'x' }) + imap({ host: 'b.uni.edu' }) + smtp()), 'password'],
  ['no encryption', document(both({ socket: 'plain' })), undefined],
  ['no port', document(both({ port: '0' })), undefined],
  ['a host of some home network', document(both({ host: 'mail.local' })), undefined],
  ['another domain', document(both({}), 'other.edu'), undefined],
  ['an entity of its own', `<!doctype x>${document(both({}))}`, undefined],
  ['broken XML', document(both({})).slice(0, -3), undefined],
  ['too much', document(both({})) + ' '.repeat(131_072), undefined]
])('%s', (_what, xml, expected) => {
  const config = parseSchoolAutoconfig(xml, 'uni.edu', 'https://source')
  expect(config && [config.authentication, config.oauthProvider].filter(Boolean).join(' ')).toBe(expected)
})

test.each([
  [
    validDomain,
    ['uni.edu', 'a-b.xn--p1ai', '1.2.3.de'],
    ['edu', '1.2.3.4', 'uni.Local', '-a.edu', 'uni.edu.', 'a_b.edu']
  ],
  [
    isPublicIpv4,
    ['9.9.9.9', '172.32.0.1', '192.0.3.1', '223.255.255.255'],
    [
      '127.0.0.1',
      '10.1.1.1',
      '172.31.0.1',
      '100.64.0.1',
      '192.0.2.9',
      '198.19.0.1',
      '224.0.0.1',
      '255.255.255.255',
      '::1',
      'x'
    ]
  ]
])('%o', (check, good, bad) => {
  // Comparing the filtered lists makes a failure show which names were judged wrongly.
  expect([good.filter(check), bad.filter(check)]).toEqual([good, []])
})

/** A school of the directory, as lookups are only made for those. */
const school = SCHOOL_DIRECTORY[0] ?? { id: '', domains: [] }
const [domain = ''] = school.domains
const input = { schoolId: school.id, email: `ann@${domain}` }
const usable = document(both({}), domain)

let now: number
const fetched = vi.fn<(url: string) => Promise<string | null>>()
const discover = createSchoolMailDiscoverer(fetched, () => now)
beforeEach(() => {
  // 1e9 ms is over eleven days, more than the longest cache time, so nothing found by an earlier
  // test is still valid.
  now = (now ?? 0) + 1e9
  fetched.mockReset()
})

test('the first source with usable settings wins; the answer is kept for a day', async () => {
  // The first two sources answer with a document for another domain, so only the third is usable.
  fetched.mockImplementation(async (url) => (url.includes('thunderbird') ? usable : document(both({}))))
  const [one, two] = await Promise.all([discover(input), discover(input)])
  expect(one).toMatchObject({
    status: 'found',
    config: { sourceUrl: `https://autoconfig.thunderbird.net/v1.1/${domain}` }
  })
  // The very same object, as both calls shared one search.
  expect(two).toBe(one)
  // One millisecond short of 24 hours: still cached, and the count stays at three, one for each
  // source. The next millisecond brings three more.
  now += 86_399_999
  expect(await discover(input)).toBe(one)
  expect(fetched).toHaveBeenCalledTimes(3)
  now += 1
  await discover(input)
  expect(fetched).toHaveBeenCalledTimes(6)
})

test('nothing found is kept for five minutes, nothing reached not at all', async () => {
  fetched.mockRejectedValue(new Error('offline'))
  await expect(discover(input)).rejects.toThrow('Could not reach the public mail settings sources.')
  // Holds for one call only; the other two sources still reject. One source that answered must
  // therefore be enough for "not-found".
  fetched.mockResolvedValueOnce(null)
  expect(await discover(input)).toEqual({ status: 'not-found' })
  // One millisecond short of five minutes. The six calls are three from the failed search, which
  // wasn't cached, and three from the second.
  now += 299_999
  expect(await discover(input)).toEqual({ status: 'not-found' })
  expect(fetched).toHaveBeenCalledTimes(6)
})

test('a foreign address is refused before anything is fetched', async () => {
  // One address lies outside the school's domains, and one school id isn't in the directory.
  for (const wrong of [
    { ...input, email: 'ann@gmail.com' },
    { ...input, schoolId: 'x' }
  ]) {
    await expect(discover(wrong)).rejects.toThrow('Enter an email address belonging to the selected school.')
  }
  expect(fetched).not.toHaveBeenCalled()
})

let source: SecureServer
let asked: Request[]
beforeAll(async () => {
  source = await startSecureServer((request) => {
    asked.push(request)
    const { pathname } = new URL(request.url)
    // One byte over the limit.
    if (pathname === '/large') return new Response('x'.repeat(131_073))
    const status = Number(pathname.slice(1))
    // The path sets the status, so "/404" answers with 404. The "ä" takes two bytes and shows that
    // the body is read as UTF-8. `Location` gives the 302 case a working target, which must not be
    // asked for.
    return new Response(status === 200 ? '<ä/>' : 'no', { status, headers: { Location: '/200' } })
  })
  routeNames({
    'autoconfig.thunderbird.net:443': source.port,
    'autoconfig.other.edu:443': source.port,
    'private.googleapis.com:443': source.port
  })
})
afterAll(() => source.stop())
beforeEach(() => {
  asked = []
})

test.each([
  ['https://autoconfig.thunderbird.net/200', '<ä/>'],
  ['https://autoconfig.thunderbird.net/404', null],
  ['https://autoconfig.thunderbird.net/302', null],
  ['https://autoconfig.thunderbird.net/500', 'Public configuration source unavailable'],
  ['https://autoconfig.thunderbird.net/large', 'Configuration response too large'],
  ['https://private.googleapis.com/200', 'Configuration host is not public'],
  ['http://autoconfig.thunderbird.net/200', 'Invalid public configuration URL']
])('%s: %s', async (url, outcome) => {
  // An error is turned into its message, so documents, `null` and failures fit in one column.
  expect(await fetchPublicSchoolConfig(url).catch((error: Error) => error.message)).toBe(outcome)
  // A refused address or protocol must stop before any request is sent. The others count exactly
  // one, which for 302 proves that the redirect wasn't followed.
  expect(asked.length).toBe(String(outcome).includes('not public') || url.startsWith('http:') ? 0 : 1)
})

test('the certificate has to be the name’s own', async () => {
  await expect(fetchPublicSchoolConfig('https://autoconfig.other.edu/200')).rejects.toThrow(
    'does not match certificate'
  )
  // The name leads to the same server, but the client gives up during the TLS handshake, before
  // its request goes out.
  expect(asked).toEqual([])
})
