/*
 * Drives the mail back end through its requests and checks how OAuth accounts are added, how their
 * tokens are renewed and what happens when a mail server refuses them. The identity provider and
 * the Gmail, IMAP and SMTP servers start once and are shared, so queued token answers,
 * interceptors and sent mail outlast a test unless it uses them up or clears them. The back end is
 * new in each test, so no account carries over. Tests steer the flow from the provider's side:
 * they revoke tokens or queue an odd answer, then watch what the next request does.
 */
import { afterAll, beforeAll, beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { type Dovecot, deliver, startDovecot } from '../../../e2e/servers/dovecot.ts'
import { type GmailServer, startGmail } from '../../../e2e/servers/gmail.ts'
import { type IdentityProvider, startIdentityProvider } from '../../../e2e/servers/identity-provider.ts'
import { startMailBackEnd } from '../../../e2e/servers/mailbox.ts'
import { routeNames } from '../../../e2e/servers/names.ts'
import { type Smtp, startSmtp } from '../../../e2e/servers/smtp.ts'

let identity: IdentityProvider
let google: GmailServer
let dovecot: Dovecot & { stop(): void }
let smtp: Smtp
// The order matters: the other servers ask the identity provider whom a token belongs to, SMTP
// delivers into Dovecot and shares its password, and the names can be routed only once the ports
// are known.
beforeAll(async () => {
  identity = await startIdentityProvider({ email: 'ann@gmail.com' })
  google = await startGmail(identity.ownerOf)
  dovecot = await startDovecot({ tokenInfo: identity.tokenInfo })
  smtp = await startSmtp({ password: dovecot.password, ownerOf: identity.ownerOf, deliverTo: dovecot })
  routeNames({
    ...identity.names,
    ...google.names,
    'outlook.office365.com:993': dovecot.imapsPort,
    'smtp-mail.outlook.com:587': smtp.port
  })
  vi.spyOn(console, 'error').mockImplementation(() => {})
})
afterAll(async () => {
  dovecot.stop()
  await Promise.all([identity.stop(), google.stop(), smtp.stop()])
})

/** The back end with the user's browser beside it. */
function start() {
  // Fetching the sign-in page plays the user's part. The fetch isn't awaited, so the back end can
  // go on while the page is still loading. `onTestFinished` works only inside a running test, so
  // this can't be called from a hook.
  const backEnd = startMailBackEnd({ openExternal: async (url) => void fetch(url) })
  onTestFinished(backEnd.stop)
  return backEnd
}

/**
 * All but the token stays as the provider gave it, so the renewal itself succeeds and the refusal
 * comes from the mail server.
 */
const worthless = (answer: object) => Response.json({ ...answer, access_token: 'worthless' })

beforeEach(() => {
  identity.user = { email: 'ann@gmail.com' }
})

test('a Gmail account is added once, and a new sign-in mends it when Google has taken the access back', async () => {
  const { request } = start()
  await expect(request('accounts:oauth-connect', { provider: 'gmail' })).rejects.toThrow(
    'Configure Google sign-in in Settings → Advanced first.'
  )
  await request('accounts:oauth-config', { provider: 'gmail', clientId: 'client' })
  const account = await request('accounts:oauth-connect', { provider: 'gmail' })
  expect(account).toMatchObject({ email: 'ann@gmail.com', authType: 'oauth2', mailTransport: 'gmail-api' })
  await expect(request('accounts:oauth-connect', { provider: 'gmail' })).rejects.toThrow(
    'ann@gmail.com is already added. Reconnect it in Settings → Account.'
  )

  // A token that has ended early is no reason to sign in again.
  identity.revokeAccessTokens()
  await request('mail:list-folders', account.id)
  // The request before has left a working token, so sending needs a refusal of its own to show
  // that it renews, too.
  identity.revokeAccessTokens()
  await request('mail:send', {
    accountId: account.id,
    to: [{ email: 'bob@mail.test' }],
    cc: [],
    bcc: [],
    subject: '',
    html: '',
    text: 'x'
  })
  // Exactly one: the refused attempt before the renewal must not leave a second copy.
  expect(google.mailbox(account.email).messages.size).toBe(1)

  identity.revokeAccessTokens()
  identity.nextTokenAnswers.push(worthless)
  await expect(request('mail:list-folders', account.id)).rejects.toThrow('Gmail authorization was rejected.')
  // The queued answer is used up, so this sign-in gets a real token. With `accountId` it renews
  // the existing account, where without one it was refused as a duplicate.
  expect(await request('accounts:oauth-connect', { provider: 'gmail', accountId: account.id })).toEqual(account)
  expect((await request('mail:list-folders', account.id)).length).toBe(7)
})

test('a sign-in that the mailbox refuses adds nothing', async () => {
  const { request } = start()
  await request('accounts:oauth-config', { provider: 'gmail', clientId: 'client' })
  // The provider vouches for ann while the mailbox names eve, and this mismatch must stop the
  // sign-in.
  google.interceptors[0] = () => Response.json({ emailAddress: 'eve@gmail.com', historyId: '1' })
  onTestFinished(() => void google.interceptors.splice(0))
  await expect(request('accounts:oauth-connect', { provider: 'gmail' })).rejects.toThrow(
    'Google signed in to a different email account.'
  )
  expect(await request('accounts:list')).toEqual([])
})

test('a Microsoft account reads and sends with its token, and gets a new one in time', async () => {
  const email = 'ann@outlook.com'
  identity.user = { email }
  const { request, services } = start()
  await request('accounts:oauth-config', { provider: 'outlook', clientId: 'client' })
  // So short-lived that the next connection needs another.
  identity.nextTokenAnswers.push((answer) => Response.json({ ...answer, expires_in: 30 }))
  deliver(dovecot, email, 'Subject: Hello\r\n\r\nHi')
  const { id: accountId } = await request('accounts:oauth-connect', { provider: 'outlook' })
  expect((await request('mail:sync', { accountId, folder: 'INBOX' })).messages).toMatchObject([{ subject: 'Hello' }])
  // Nothing has been revoked yet, so this renewal comes from the 30 seconds of life alone.
  expect(identity.tokenRequests.at(-1)?.grant_type).toBe('refresh_token')
  identity.revokeAccessTokens()
  await request('mail:send', { accountId, to: [{ email }], cc: [], bcc: [], subject: 'Me', html: '', text: 'x' })
  expect(smtp.sent.length).toBe(1)

  identity.revokeAccessTokens()
  // IMAP checks a token only at login; an open connection would hide that it was revoked.
  services.imap.dropConnections()
  await request('mail:list-folders', accountId)

  identity.revokeAccessTokens()
  identity.nextTokenAnswers.push(worthless)
  services.imap.dropConnections()
  await expect(request('mail:list-folders', accountId)).rejects.toThrow(
    'The incoming mail server rejected IMAP authorization.'
  )
})

test.each(['a quarter of an hour', 'a new sign-in'])('a refused Microsoft token rests until %s', async (end) => {
  const email = 'bea@outlook.com'
  identity.user = { email }
  const { request, services } = start()
  await request('accounts:oauth-config', { provider: 'outlook', clientId: 'client' })
  const { id: accountId } = await request('accounts:oauth-connect', { provider: 'outlook' })
  const look = () => request('mail:list-folders', accountId)
  identity.revokeAccessTokens()
  identity.nextTokenAnswers.push(worthless)
  services.imap.dropConnections()
  await expect(look()).rejects.toThrow('rejected IMAP authorization')

  // Another try would get a token that works.
  const renewals = identity.tokenRequests.length
  await expect(look()).rejects.toThrow('rejected IMAP authorization')
  // The same error with no further token request shows that the back end didn't even try.
  expect(identity.tokenRequests).toHaveLength(renewals)

  if (end === 'a new sign-in') await request('accounts:oauth-connect', { provider: 'outlook', accountId })
  else {
    // Without fake timers this moves only the date, by 900,000 ms; real timers keep running, as
    // the connections need them.
    vi.setSystemTime(Date.now() + 15 * 60_000)
    onTestFinished(() => void vi.useRealTimers())
  }
  expect(await look()).not.toEqual([])
})

test('a school is looked for at the page’s request', async () => {
  const { request } = start()
  // The first address fails for its form, the second is well formed but fails for its school.
  await expect(request('accounts:school-discover', { schoolId: 'x', email: 'ann' })).rejects.toThrow(
    'Check the school account details: email: Enter a valid school email address'
  )
  await expect(request('accounts:school-discover', { schoolId: 'x', email: 'ann@mit.edu' })).rejects.toThrow(
    'Enter an email address belonging to the selected school.'
  )
})
