/*
 * Builds the object through which the program reaches the account service for sign-up, sign-in,
 * passwords and billing. Each method picks a path, a body and the schema for its answer, and
 * `requestService` carries it out. Several methods end in `.catch` handlers that reword certain
 * errors and throw again, so a failure stays a failure; only the two billing lookups turn a 404
 * into a normal result. The client stores no session: the token is passed in with each call that
 * needs one.
 */
import type { AiPaidPlan, Billing, Credentials } from '../../../bridge/ai-account.ts'
import type { Schema } from '../../../shared/validation.ts'
import { type AiErrorKind, ServiceError } from '../errors.ts'
import { SERVICE_MESSAGES } from '../service-errors.ts'
import {
  accountAnswer,
  anyAnswer,
  billingAnswer,
  codeSentAnswer,
  NO_BILLING,
  pageAnswer,
  pricesAnswer,
  promoAnswer,
  registerAnswer,
  sessionAnswer,
  signInCodeAnswer
} from './account-answers.ts'
import { requestService, type ServiceSettings } from './service-request.ts'
import { STRIPE_PAGE_HOSTS } from './stripe-pages.ts'

/**
 * Has to stand above the handlers, which read it while the module loads. `notOffered` can stand at
 * the end because function declarations are hoisted.
 */
const CHANGE_UNAVAILABLE_MESSAGE = "Changing the password isn't available on this Pelliwick service."

// A service answers 404 for what it doesn't offer.
const resetUnavailable = notOffered('email-unavailable', SERVICE_MESSAGES['email-unavailable'])
/**
 * This handler and the next share a message but differ in their exception: a 404 that is already
 * of kind `email-unavailable` passes this one untouched, and one of kind `google-unavailable`
 * passes the next. Any other 404 gets the message above.
 */
const changeUnavailable = notOffered('email-unavailable', CHANGE_UNAVAILABLE_MESSAGE, 'email-unavailable')
const googleChangeUnavailable = notOffered('email-unavailable', CHANGE_UNAVAILABLE_MESSAGE, 'google-unavailable')
const codeUnavailable = notOffered(
  'email-unavailable',
  "Signing in with a code isn't available on this Pelliwick service."
)
const googleUnavailable = notOffered('google-unavailable', SERVICE_MESSAGES['google-unavailable'])
const promoUnavailable = notOffered('billing', "Promo codes aren't available on this Pelliwick service yet.")
const creditsUnavailable = notOffered('billing', "Extra credits aren't on sale on this Pelliwick service yet.")

const checkoutPage = pageAnswer(STRIPE_PAGE_HOSTS.checkout)
const portalPage = pageAnswer(STRIPE_PAGE_HOSTS.portal)

export type AccountClient = ReturnType<typeof createAccountClient>

/** Everything that the service does but chat and sync. Without an address, all but billing says that it isn't set up. */
export function createAccountClient(settings: ServiceSettings) {
  // The token is spread in only if there is one, so that the key is absent, not undefined, for
  // requests made before sign-in.
  const post = <Answer>(path: string, body: object, schema: Schema<Answer>, token?: string) =>
    requestService(settings, { method: 'POST', path, body, ...(token && { token }) }, schema)

  const getBilling = async (path: string, schema: Schema<Billing>, token?: string): Promise<Billing> => {
    if (settings.baseUrl === null) return NO_BILLING
    try {
      // The `await` matters: without it the promise would leave the `try` before it is rejected,
      // and the 404 below would never be caught.
      return await requestService(settings, { method: 'GET', path, ...(token && { token }) }, schema)
    } catch (error) {
      // Other failures are thrown on, so that an outage isn't taken for a service without billing.
      if (isNotFound(error)) return NO_BILLING
      throw error
    }
  }

  return {
    // Resolves either to a session or to `status: 'code-sent'`, after which `confirmSignUp` sends
    // the code together with the same email and a password.
    register: ({ email, password }: Credentials) => post('/v1/auth/register', { email, password }, registerAnswer),
    confirmSignUp: (email: string, code: string, password: string) =>
      post('/v1/auth/register/confirm', { email, code, password }, sessionAnswer),
    login: ({ email, password }: Credentials) => post('/v1/auth/login', { email, password }, sessionAnswer),
    // Calls `requestService` directly because `post` demands a body and this request has none.
    logout: (token: string) => requestService(settings, { method: 'POST', path: '/v1/auth/logout', token }, anyAnswer),
    me: (token: string) => requestService(settings, { method: 'GET', path: '/v1/me', token }, accountAnswer),

    // The `request` in this answer has to be kept, since `confirmSignInCode` sends one back with
    // the code.
    signInCode: (email: string) => post('/v1/auth/code', { email }, signInCodeAnswer).catch(codeUnavailable),
    confirmSignInCode: (email: string, code: string, request: string) =>
      post('/v1/auth/code/confirm', { email, code, request }, sessionAnswer).catch(codeUnavailable),
    google: (idToken: string, password?: string) =>
      post('/v1/auth/google', { id_token: idToken, password }, sessionAnswer).catch(googleUnavailable),

    forgotPassword: (email: string) =>
      post('/v1/auth/password/forgot', { email }, codeSentAnswer).catch(resetUnavailable),
    resetPassword: (email: string, code: string, newPassword: string) =>
      post('/v1/auth/password/reset', { email, code, new_password: newPassword }, sessionAnswer).catch(
        resetUnavailable
      ),
    // The second handler sees what the first one threw. A 404 that was reworded has the kind
    // `email-unavailable` and passes through it; a `credentials` error with another status passes
    // the first and gets its wording from the second.
    changePassword: (token: string, currentPassword: string, newPassword: string) =>
      post('/v1/auth/password', { current_password: currentPassword, new_password: newPassword }, anyAnswer, token)
        .catch(changeUnavailable)
        .catch(wrongCurrentPassword),
    // Uses the same path, with a Google token as the proof. No current password is sent, so
    // `wrongCurrentPassword` has no place here.
    changePasswordWithGoogle: (token: string, idToken: string, newPassword: string) =>
      post('/v1/auth/password', { id_token: idToken, new_password: newPassword }, anyAnswer, token).catch(
        googleChangeUnavailable
      ),

    billing: (token: string) => getBilling('/v1/billing', billingAnswer, token),
    prices: () => getBilling('/v1/billing/prices', pricesAnswer),
    promo: (token: string, code: string) =>
      post('/v1/billing/promo', { code }, promoAnswer, token).catch(promoUnavailable),
    // Has no handler for a 404, and neither has `portal`: the error reaches the caller as
    // `requestService` threw it.
    checkout: (token: string, plan: AiPaidPlan, code?: string) =>
      post('/v1/billing/checkout', { plan, code }, checkoutPage, token),
    credits: (token: string, pack: string, code?: string) =>
      post('/v1/billing/credits', { pack, code }, checkoutPage, token).catch(creditsUnavailable),
    portal: (token: string, plan?: AiPaidPlan) => post('/v1/billing/portal', { plan }, portalPage, token)
  }
}

/**
 * As a type guard it lets `notOffered` read `error.kind`, which an unknown error wouldn't allow.
 */
function isNotFound(error: unknown): error is ServiceError {
  return error instanceof ServiceError && error.status === 404
}

/** Rewords a 404, unless it is of the kind that says best itself what is missing. */
function notOffered(kind: AiErrorKind, message: string, except?: AiErrorKind): (error: unknown) => never {
  // It throws in either case, hence `never`: the `.catch` adds nothing to the answer's type. With
  // the kind `billing`, for instance, a 404 becomes a new billing error that carries the first one
  // along, while a 500 is thrown on as the same object.
  return (error) => {
    throw isNotFound(error) && error.kind !== except ? new ServiceError(kind, message, error) : error
  }
}

/**
 * The kind stays `credentials` and only the message changes, so callers that decide by kind notice
 * no difference.
 */
function wrongCurrentPassword(error: unknown): never {
  const wrong = error instanceof ServiceError && error.kind === 'credentials'
  throw wrong ? new ServiceError('credentials', "The current password isn't right.", error) : error
}
