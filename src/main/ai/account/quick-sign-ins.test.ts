/*
 * Runs the Google and mailbox sign-ins against local servers: an AI service, an identity provider,
 * Gmail, SMTP and a Dovecot provided by the test setup. The identity provider, Gmail and SMTP
 * start once for all tests here, while the AI service, the mail back end and the sign-in objects
 * are made anew for each test, so sessions and pending codes don't carry over. The tests control
 * the timing by failing or blocking IMAP reads, by delivering mails by hand and by cancelling from
 * within a server's answer.
 */
import { afterAll, afterEach, beforeEach, describe, expect, inject, test, vi } from 'vitest'
import { type AiServiceServer, SERVICE_PASSWORD, startAiService } from '../../../../e2e/servers/ai-service.ts'
import { addSignInRoutes, type SignInRoutes } from '../../../../e2e/servers/ai-sign-in.ts'
import { deliver } from '../../../../e2e/servers/dovecot.ts'
import { startGmail } from '../../../../e2e/servers/gmail.ts'
import { startIdentityProvider } from '../../../../e2e/servers/identity-provider.ts'
import { type MailBackEnd, startMailBackEnd } from '../../../../e2e/servers/mailbox.ts'
import { routeNames } from '../../../../e2e/servers/names.ts'
import { startSmtp } from '../../../../e2e/servers/smtp.ts'
import { SIGN_IN_CANCELLED } from '../../../shared/sign-in-cancelled.ts'
import { AiService } from '../ai-service.ts'
import { GoogleIdentity } from './google-identity.ts'
import { GoogleSignIn } from './google-sign-in.ts'
import { ImapMailboxCodes } from './mailbox-codes.ts'
import { MailboxSignIn } from './mailbox-sign-in.ts'
import { signIn } from './sign-in.ts'

const dovecot = inject('dovecot')
const ANN = 'ann.lee@gmail.com'
/**
 * covers compares this id with the one behind a mailbox's grant, so connectGmail('ours') gives a
 * covered mailbox and connectGmail('theirs') doesn't.
 */
const OUR_CLIENT = { clientId: 'ours', tenant: 'common' }

const provider = await startIdentityProvider({ email: ANN })
const gmail = await startGmail(provider.ownerOf)
const smtp = await startSmtp({ password: dovecot.password })
routeNames({ ...provider.names, ...gmail.names })
afterAll(() => Promise.all([provider.stop(), gmail.stop(), smtp.stop()]))

let service: AiServiceServer
let routes: SignInRoutes
let mail: MailBackEnd
let ai: AiService
let google: GoogleSignIn
const browser = vi.fn<(url: string) => Promise<void>>()

beforeEach(async () => {
  service = await startAiService()
  routes = addSignInRoutes(service)
  // Plays the user's browser by fetching the page. The fetch isn't awaited and its failure is
  // ignored, so opening returns at once.
  browser.mockReset().mockImplementation(async (url) => void fetch(url).catch(() => {}))
  mail = startMailBackEnd({ openExternal: browser })
  ai = new AiService({ secrets: mail.secrets, serviceUrl: service.url, language: () => 'en', announce() {} })
  google = new GoogleSignIn(ai, new GoogleIdentity(OUR_CLIENT, mail.services))
})
afterEach(async () => {
  vi.restoreAllMocks()
  await Promise.all([mail.stop(), service.stop()])
})

function byMailbox(wait: { readonly timeoutMs?: number; readonly markMs?: number } = {}): MailboxSignIn {
  // The limits of a minute exceed the 10 seconds that the tests wait for a step, so a timeout is
  // met by those tests that pass a shorter limit. The given values are spread last to override
  // these.
  const codes = new ImapMailboxCodes(mail.services.imap, { pollMs: 20, timeoutMs: 60_000, markMs: 60_000, ...wait })
  return new MailboxSignIn({ ai, google, codes, mailboxes: mail.services.accounts })
}

/**
 * Dovecot is shared by the tests, so a random address keeps the mails of one test out of another.
 */
function addMailbox() {
  return mail.request('accounts:add', {
    provider: 'imap',
    email: `${crypto.randomUUID()}@mail.test`,
    password: dovecot.password,
    imap: { host: dovecot.host, port: dovecot.imapsPort, secure: true },
    smtp: { host: dovecot.host, port: smtp.port, secure: false }
  })
}

async function connectGmail(clientId: string) {
  await mail.request('accounts:oauth-config', { provider: 'gmail', clientId })
  const account = await mail.request('accounts:oauth-connect', { provider: 'gmail' })
  // Connecting uses the browser itself. mockClear forgets those calls but keeps the
  // implementation, so a later check counts just what the sign-in opens.
  browser.mockClear()
  return account
}

/**
 * waitUntil resolves with the first truthy value, here the newest mail that the service has sent.
 */
const codeMail = () => vi.waitUntil(() => routes.mails.at(-1), 10_000)
/**
 * Never settles, like a read that is stuck behind the account's other work.
 */
const busyForEver = () => new Promise<never>(() => {})

describe('a mailed code', () => {
  test('is found when it comes late, among junk, behind a stranger’s; its mail is marked read', async () => {
    const { id, email } = await addMailbox()
    // The first read fails, which waitForCode must log and survive by polling again.
    const reads = vi.spyOn(mail.services.imap, 'arrivals').mockRejectedValueOnce(new Error('The line was cut.'))
    const flags = vi.spyOn(mail.services.imap, 'setFlags')
    const signingIn = byMailbox().signIn(id)
    const { source } = await codeMail()
    // The subject has a code, but the header names another request, so codeIn must pass over
    // 111111.
    deliver(dovecot, email, 'Subject: 111111 is your code\r\nX-Pelliwick-Request: ffffffff\r\n\r\nHi')
    // Lets the search get past the failed read before the right mail is delivered.
    await vi.waitUntil(() => reads.mock.calls.length > 3, 10_000)
    deliver(dovecot, email, source, { mailbox: 'Junk' })
    expect(await signingIn).toMatchObject({ status: 'signed-in', account: { email, hasPassword: false } })
    // The path and uid come from where the code was found. Uid 1 is the first mail in the Junk
    // folder of this new mailbox.
    expect(flags).toHaveBeenCalledWith(id, 'Junk', [1], { seen: true })
  })

  test.each([
    ['never comes', { timeoutMs: 100 }, undefined],
    ['lies in a mailbox that is too busy to be read', { timeoutMs: 100 }, 'arrivals'],
    ['goes to a mailbox that is too busy to be marked', { markMs: 100 }, 'arrivalMarks']
  ] as const)('that %s is typed, also at the second try', async (_name, wait, stuck) => {
    const { id, email } = await addMailbox()
    // A blocked read can end only by its limit. With arrivalMarks blocked, mark gives null after
    // 100 ms and the search is skipped; with arrivals blocked, the search itself ends after 100
    // ms.
    if (stuck) vi.spyOn(mail.services.imap, stuck).mockImplementation(busyForEver)
    const mailbox = byMailbox(wait)
    expect(await mailbox.signIn(id)).toEqual({ status: 'code-needed', email, resendAfterSeconds: 60 })
    // The wrong code leaves pendingCode in place, so the right one can follow with the same
    // request.
    await expect(mailbox.confirmCode('000000')).rejects.toThrow("That code isn't right.")
    expect(await mailbox.confirmCode((await codeMail()).code)).toMatchObject({ signedIn: true, email })
  })

  test.each(['arrivalMarks', 'arrivals'] as const)('is given up at once while %s waits its turn', async (stuck) => {
    const { id } = await addMailbox()
    const read = vi.spyOn(mail.services.imap, stuck).mockImplementation(busyForEver)
    const mailbox = byMailbox()
    const signingIn = mailbox.signIn(id)
    await vi.waitUntil(() => read.mock.calls.length > 0, 10_000)
    mailbox.cancel()
    await expect(signingIn).rejects.toThrow(SIGN_IN_CANCELLED)
    await expect(mailbox.confirmCode('123456')).rejects.toThrow('That sign-in has ended.')
    // Marks are taken before the service is asked for a code, so cancelling there leaves 0 mails.
    // Arrivals are read after it, when 1 mail is already on its way.
    expect(routes.mails).toHaveLength(stuck === 'arrivals' ? 1 : 0)
  })

  test('that is typed ends the search for it', async () => {
    const mailbox = byMailbox()
    const reads = vi.spyOn(mail.services.imap, 'arrivals')
    // The expectation is attached before anything can cause the rejection, so it doesn't count as
    // unhandled in the meantime.
    const ended = expect(mailbox.signIn((await addMailbox()).id)).rejects.toThrow(SIGN_IN_CANCELLED)
    await vi.waitUntil(() => reads.mock.calls.length > 0, 10_000)
    // confirmCode starts a new run, and that aborts the search of the first signIn.
    expect(await mailbox.confirmCode((await codeMail()).code)).toMatchObject({ signedIn: true })
    await ended
  })

  test('makes no account once the user has signed in to another', async () => {
    const { id, email } = await addMailbox()
    service.addUser(ANN)
    const ended = expect(byMailbox().signIn(id)).rejects.toThrow(SIGN_IN_CANCELLED)
    const { source } = await codeMail()
    // The session change cancels the mailbox run, so the code delivered next must go unused.
    await signIn(ai, { email: ANN, password: SERVICE_PASSWORD })
    deliver(dovecot, email, source)
    await ended
    expect([ai.currentSession()?.email, service.users.has(email)]).toEqual([ANN, false])
  })

  test('opens no account that has a password', async () => {
    const { id, email } = await addMailbox()
    service.addUser(email)
    // This status has one source in signIn, the service's answer account-unconfirmed.
    expect(await byMailbox().signIn(id)).toEqual({ status: 'account-exists', email })
  })
})

describe('Google', () => {
  test('vouches for a mailbox of our own client without a browser, and for its first password', async () => {
    const other = await addMailbox()
    const { id } = await connectGmail('ours')
    const mailbox = byMailbox()
    // The IMAP mailbox was connected first but is listed second, because it needs a mailed code.
    expect(mailbox.options().mailboxes).toMatchObject([{ accountId: id, via: 'google' }, { accountId: other.id }])
    expect(await mailbox.signIn(id)).toMatchObject({ account: { email: ANN, google: true, hasPassword: false } })
    // setPassword asks for a fresh identity by the session's address, and the mailbox's grant
    // answers again without a browser.
    await google.setPassword('long enough')
    expect(service.users.get(ANN)?.password).toBe('long enough')
    expect(browser).not.toHaveBeenCalled()
  })

  test('isn’t asked about a mailbox of the user’s own client, whose code is typed', async () => {
    const { id } = await connectGmail('theirs')
    expect(google.options()).toEqual({ available: true, mailbox: null })
    // A Gmail mailbox connected by OAuth isn't readable for ImapMailboxCodes, so there are no
    // marks and the user is asked without a search.
    expect(await byMailbox().signIn(id)).toMatchObject({ status: 'code-needed' })
  })

  test('is linked to an account that exists by its password, for as long as its word holds', async () => {
    service.addUser(ANN)
    expect(await google.signIn({ browser: true })).toEqual({ status: 'link-required', email: ANN })
    // link wants 60 seconds to spare: 3,541 + 60 = 3,601 seconds, just beyond a token life of one
    // hour.
    const later = vi.spyOn(Date, 'now').mockReturnValue(Date.now() + 3_541_000)
    await expect(google.link(SERVICE_PASSWORD)).rejects.toThrow('The Google sign-in has expired.')
    later.mockRestore()

    // The expired try has cleared the pending identity, so link needs a new sign-in first.
    await google.signIn({ browser: true })
    await expect(google.link('wrong')).rejects.toThrow('Incorrect email or password.')
    expect(await google.link(SERVICE_PASSWORD)).toMatchObject({ signedIn: true, google: true })
  })

  test('cancelled in the browser, tells the service nothing', async () => {
    // Cancels as soon as the browser is opened, when there is no identity yet that could be sent.
    browser.mockImplementation(async () => google.cancel())
    await expect(google.signIn({ browser: true })).rejects.toThrow(SIGN_IN_CANCELLED)
    expect(service.requests).toEqual([])
  })

  test('is forgotten once the user has signed in by password', async () => {
    service.addUser('mara@mail.test')
    // Instead of finishing at Google, the user signs in by password meanwhile, and the session
    // change cancels the Google sign-in.
    browser.mockImplementation(
      async () => void (await signIn(ai, { email: 'mara@mail.test', password: SERVICE_PASSWORD }))
    )
    await expect(google.signIn({ browser: true })).rejects.toThrow(SIGN_IN_CANCELLED)
    expect([ai.currentSession()?.email, service.users.has(ANN)]).toEqual(['mara@mail.test', false])
  })

  test('cancelled while a mailbox is asked, opens no browser', async () => {
    await connectGmail('ours')
    // Cancelling makes untilAborted give null, the same as a mailbox without an answer. The check
    // that follows in idToken must throw, or the browser would be tried next.
    provider.nextTokenAnswers.push(() => {
      google.cancel()
      return new Response(null, { status: 500 })
    })
    await expect(google.signIn({})).rejects.toThrow(SIGN_IN_CANCELLED)
    expect(browser).not.toHaveBeenCalled()
  })

  test('cancelled while the service answers, leaves no session on either side', async () => {
    // The service has opened its session by the time the cancel is noticed, so openUnlessCancelled
    // has to give it back as well as throw.
    service.route('POST /v1/auth/google', () => {
      google.cancel()
      return Response.json(service.openSession(service.addUser(ANN)))
    })
    await expect(google.signIn({ browser: true })).rejects.toThrow(SIGN_IN_CANCELLED)
    expect(ai.currentSession()).toBeNull()
    // The sign-in doesn't wait for revoke, so the session may vanish a little after the rejection.
    await expect.poll(() => service.sessions.size).toBe(0)
  })
})
