/*
 * Gets prices, promo answers and payment pages for the AI plans from the account client. Requests
 * for a member go through asMember, which demands a session and runs the call with its token
 * inside ai.onService. The methods that lead to a payment page wait for its address before opening
 * it, so a failed request opens nothing.
 */
import type { AiPaidPlan, Billing, Promo } from '../../../bridge/ai-account.ts'
import type { OpenExternal } from '../../accounts/oauth/browser-sign-in.ts'
import type { AiService } from '../ai-service.ts'
import { requireSession } from './sign-in.ts'

const BILLING_SIGN_IN_MESSAGE = 'Sign in to Pelliwick AI in Settings → Account to choose a membership.'
const CREDITS_SIGN_IN_MESSAGE = 'Sign in to Pelliwick AI in Settings → Account to buy extra credits.'

/**
 * Plans and credits. Paying happens in the user's browser, on a page that the account client has made sure is
 * Stripe's own; nothing changes here until the service reports it.
 */
export function createBilling(ai: AiService, openPage: OpenExternal) {
  const { accounts } = ai
  const asMember = async <Answer>(signInMessage: string, call: (token: string) => Promise<Answer>) => {
    // Thrown inside an async function, a missing session reaches the caller as a rejected promise.
    const { token } = requireSession(ai, signInMessage)
    return ai.onService(token, () => call(token))
  }
  return {
    // Without a session the general prices answer, so this method works before sign-in.
    // accounts.billing is passed on without its object and must not depend on `this`.
    getBilling: (): Promise<Billing> =>
      ai.currentSession() ? asMember(BILLING_SIGN_IN_MESSAGE, accounts.billing) : accounts.prices(),
    checkPromo: (code: string): Promise<Promo> =>
      asMember(BILLING_SIGN_IN_MESSAGE, (token) => accounts.promo(token, code)),
    async subscribe(plan: AiPaidPlan, code?: string): Promise<void> {
      await openPage(await asMember(BILLING_SIGN_IN_MESSAGE, (token) => accounts.checkout(token, plan, code)))
    },
    async buyCredits(pack: string, code?: string): Promise<void> {
      await openPage(await asMember(CREDITS_SIGN_IN_MESSAGE, (token) => accounts.credits(token, pack, code)))
    },
    async manageSubscription(plan?: AiPaidPlan): Promise<void> {
      await openPage(await asMember(BILLING_SIGN_IN_MESSAGE, (token) => accounts.portal(token, plan)))
    }
  }
}
