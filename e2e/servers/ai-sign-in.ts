/*
 * Adds the sign-in routes that need a mailed code or a Google token, on the users and sessions of
 * the service. The mailed ways take two requests: `mailCode` stores a code with a secret, and the
 * second request must pass `refuseCode` before `enter` opens a session. The secret ties both
 * requests together: the chosen password for sign-up, a fixed word for a reset, a random id for a
 * mailed code. Google needs no mail and goes straight to the session.
 */
import { randomBytes, randomInt } from 'node:crypto'
import { decodeJwt } from 'jose'
import type { AiServiceServer, ServiceUser } from './ai-service.ts'
import { refusal } from './model.ts'

export interface CodeMail {
  readonly to: string
  readonly code: string
  readonly source: string
}

export interface SignInRoutes {
  /** Every code that was sent, oldest first. */
  readonly mails: readonly CodeMail[]
  /** The way of each mail to its mailbox. At first none arrives. */
  send: (mail: CodeMail) => void
  /**
   * Read anew for each mail and passed on as `resend_after`.
   */
  resendAfterSeconds: number
}

/** Gives the service every way in but the password: sign-up, reset, a mailed code, and Google. */
export function addSignInRoutes(service: AiServiceServer): SignInRoutes {
  const { route, signedIn, users, sessions, addUser } = service
  const mails: CodeMail[] = []
  const routes: SignInRoutes = { mails, send() {}, resendAfterSeconds: 60 }
  /** By address; a new code replaces the old one. The secret must come back with it. */
  const waiting = new Map<string, { readonly code: string; readonly secret: unknown }>()

  const mailCode = (to: string, secret: unknown) => {
    // The upper bound is exclusive, so the code runs from 100000 to 999999 and has six digits
    // without padding.
    const code = String(randomInt(100_000, 1_000_000))
    // Stands in the mail's header, in its body and in the answer, so a mail can be matched to the
    // request that caused it.
    const reference = randomBytes(4).toString('hex')
    // Stored before `send` runs, so a mail delivered at once already finds its code valid.
    waiting.set(to, { code, secret })
    const head = `From: Pelliwick <codes@service.test>\r\nTo: ${to}\r\nSubject: ${code} is your Pelliwick code`
    const mail = { to, code, source: `${head}\r\nX-Pelliwick-Request: ${reference}\r\n\r\nRequest: ${reference}\r\n` }
    mails.push(mail)
    routes.send(mail)
    return { status: 'code_sent', email: to, resend_after: routes.resendAfterSeconds, reference }
  }
  // Gives undefined when the code is good, which lets callers go on with `??`. A wrong secret
  // counts as expired, whatever the code. A wrong code keeps the entry for another try, while a
  // good one is deleted and works once. The comparison is strict, so a code sent as a number does
  // not match.
  const refuseCode = (email: string, code: unknown, secret: unknown): Response | undefined => {
    const sent = waiting.get(email)
    if (!sent || sent.secret !== secret) return refusal(400, { code: 'code_expired' })
    if (sent.code !== code) return refusal(400, { code: 'invalid_code' })
    waiting.delete(email)
    return undefined
  }
  const enter = (user: ServiceUser) => Response.json(service.openSession(user))
  const setPassword = (user: ServiceUser, password: unknown, keptToken?: string): ServiceUser => {
    // Ends the user's other sessions; without `keptToken` it ends them all. A Map allows deletion
    // while it is being walked.
    for (const [token, owner] of sessions) if (owner === user && token !== keptToken) sessions.delete(token)
    return Object.assign(user, { password: String(password) })
  }
  const googleAddress = (idToken: unknown) => String(decodeJwt(String(idToken)).email)

  route('POST /v1/auth/register', ({ body }) => {
    const email = String(body.email)
    // No user is added yet. The password must come again with the code, because it serves as the
    // secret.
    return users.has(email) ? refusal(409, { code: 'email_taken' }) : Response.json(mailCode(email, body.password))
  })
  route('POST /v1/auth/register/confirm', ({ body: { email, code, password } }) => {
    return refuseCode(String(email), code, password) ?? enter(addUser(String(email), { password: String(password) }))
  })
  route('POST /v1/auth/password/forgot', ({ body }) => Response.json(mailCode(String(body.email), 'reset')))
  route('POST /v1/auth/password/reset', ({ body }) => {
    const user = users.get(String(body.email))
    if (!user) return refusal(400, { code: 'code_expired' })
    // The old sessions end before `enter` opens the new one; the other way round, the new one
    // would be lost too.
    return refuseCode(user.email, body.code, 'reset') ?? enter(setPassword(user, body.new_password))
  })
  route(
    'POST /v1/auth/password',
    signedIn((user, { body, token }) => {
      // A Google token for the same address takes the place of the current password, which an
      // account made without one cannot give.
      if (body.id_token === undefined) {
        if (body.current_password !== user.password) return refusal(401, { code: 'invalid_credentials' })
      } else if (googleAddress(body.id_token) !== user.email) return refusal(400, { code: 'google_account_mismatch' })
      // Passing the token keeps the session that asked for the change.
      setPassword(user, body.new_password, token)
      return new Response(null, { status: 204 })
    })
  )
  route('POST /v1/auth/code', ({ body }) => {
    const email = String(body.email)
    if (users.get(email)?.password) return refusal(409, { code: 'account_unconfirmed' })
    // Goes back in the answer but not into the mail, so the code alone does not sign in.
    const request = randomBytes(16).toString('hex')
    return Response.json({ ...mailCode(email, request), request })
  })
  route('POST /v1/auth/code/confirm', ({ body }) => {
    const email = String(body.email)
    return refuseCode(email, body.code, body.request) ?? enter(users.get(email) ?? addUser(email, { password: null }))
  })
  route('POST /v1/auth/google', ({ body }) => {
    const email = googleAddress(body.id_token)
    // A new account is made with `google` true and skips both checks below. An existing one that
    // is not linked must give its password once: none gives 409, a wrong one 401, and the right
    // one links it for later sign-ins.
    const user = users.get(email) ?? addUser(email, { password: null, google: true })
    if (!user.google && body.password === undefined) return refusal(409, { code: 'google_link_required' })
    if (!user.google && body.password !== user.password) return refusal(401, { code: 'invalid_credentials' })
    user.google = true
    return enter(user)
  })
  return routes
}
