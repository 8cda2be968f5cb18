/*
 * Adds prices, promo codes, checkout, credit packs and the customer portal to the test service,
 * with all state in memory. A purchase takes two steps: a route registers an effect under a new
 * page URL and answers with that URL, and the effect runs when a test hands the URL to `pay`.
 * Effects change the `ServiceUser` itself, so the account and chat routes see a purchase at once.
 */
import type { AiPaidPlan } from '../../src/bridge/ai-account.ts'
import type { AiServiceServer, ServiceUser } from './ai-service.ts'
import { refusal } from './model.ts'

/** Takes half off everything. */
export const PROMO_CODE = 'HALF50'

export interface BillingRoutes {
  /** Where the service says that the next payment page is; a dishonest one names another host. */
  checkoutHost: string
  /** Does what the page is for, as the user and then Stripe would. */
  pay(pageUrl: string): void
}

/**
 * Sent with both the promo and the referral answer. The 50 here and the share of 0.5 in the promo
 * route state the same discount and must change together.
 */
const TERMS = {
  percent_off: 50,
  duration: 'once',
  duration_in_months: null,
  applies_to: { memberships: true, credits: true }
}

const euros = (cents: number) => ({ unit_amount: cents, currency: 'eur' })
/**
 * Amounts are in cents and `share` is the part left to pay: pro is 2000 at 1 and 1000 at 0.5.
 */
const prices = (share: number) => ({ pro: euros(2000 * share), ultra: euros(5000 * share) })
const packs = (share: number) => [
  { id: 'price_small', tokens: 150_000, ...euros(500 * share) },
  { id: 'price_large', tokens: 700_000, ...euros(2000 * share) }
]

/** Gives the service plans, packs and codes. Nothing is bought until its page is paid. */
export function addBillingRoutes({ route, signedIn }: AiServiceServer): BillingRoutes {
  // Keyed by the user object, not the address, so it relies on sessions handing out the same
  // object each time.
  const subscriptions = new Map<ServiceUser, { readonly plan: AiPaidPlan; cancel_at_period_end: boolean }>()
  const pages = new Map<string, () => void>()
  const routes: BillingRoutes = {
    checkoutHost: 'checkout.stripe.com',
    // A page stays registered after it is paid, so paying the same URL again repeats its effect.
    pay(pageUrl) {
      const effect = pages.get(pageUrl)
      if (!effect) throw new Error(`The service never made the page ${pageUrl}.`)
      effect()
    }
  }

  const page = (host: string, effect: () => void) => {
    // The host is only part of the key, so a page on a changed `checkoutHost` can be paid like any
    // other.
    const url = `https://${host}/session/${crypto.randomUUID()}`
    pages.set(url, effect)
    return Response.json({ url })
  }
  const subscribe = (user: ServiceUser, wanted: unknown) => {
    const plan = wanted === 'ultra' ? 'ultra' : 'pro'
    user.plan = plan
    // Adds to the limit instead of setting it: a new user goes from 1_000_000 to 3_000_000, and a
    // later change of plan adds the same again. The fresh record below also clears an earlier
    // cancellation.
    user.quota.limit += 2_000_000
    subscriptions.set(user, { plan, cancel_at_period_end: false })
  }

  route('GET /v1/billing/prices', () => Response.json({ enabled: true, prices: prices(1) }))
  route(
    'GET /v1/billing',
    signedIn((user) => {
      const subscription = subscriptions.get(user)
      return Response.json({
        enabled: true,
        prices: prices(1),
        customer: subscription !== undefined,
        subscription: subscription
          ? { ...subscription, status: 'active', entitled: true, current_period_end: user.quota.resets_at }
          : null,
        credits: { balance: user.quota.credits ?? 0, packs: packs(1) },
        referral: { ...TERMS, code: 'FRIEND42', uses: 1 }
      })
    })
  )
  route(
    'POST /v1/billing/promo',
    signedIn((_user, { body }) =>
      String(body.code).toUpperCase() === PROMO_CODE
        ? Response.json({ ...TERMS, code: PROMO_CODE, kind: 'campaign', prices: prices(0.5), credit_packs: packs(0.5) })
        : refusal(400, { code: 'promo_invalid', message: 'There is no such code.' })
    )
  )
  route(
    'POST /v1/billing/checkout',
    signedIn((user, { body }) => page(routes.checkoutHost, () => subscribe(user, body.plan)))
  )
  route(
    'POST /v1/billing/credits',
    signedIn(({ quota }, { body }) => {
      // An unknown pack is refused before a page exists, so there is nothing to pay.
      const pack = packs(1).find(({ id }) => id === body.pack)
      if (!pack) return refusal(400, { code: 'billing_pack_unknown' })
      return page(routes.checkoutHost, () => {
        // The balance is what billing shows, but the chat route compares only `used` with `limit`,
        // so both must grow. A small pack lifts a limit of 1_000_000 to 1_150_000.
        quota.credits = (quota.credits ?? 0) + pack.tokens
        quota.limit += pack.tokens
      })
    })
  )
  route(
    'POST /v1/billing/portal',
    signedIn((user, { body }) => {
      const subscription = subscriptions.get(user)
      if (!subscription) return refusal(400, { code: 'billing_subscription_missing' })
      // Who comes without a plan has come to cancel.
      return page('billing.stripe.com', () => {
        if (body.plan) subscribe(user, body.plan)
        else subscription.cancel_at_period_end = true
      })
    })
  )
  return routes
}
