/*
 * Decides what a plan's card offers to this user and at which price. planOffer takes the tier that
 * the user has and the billing state, and its tests run from the least known state to the most
 * specific, so their order matters. planPrice takes the finished offer, because the button's kind
 * tells whether a promo code may lower the price.
 */
import type { Billing, Promo } from '../../../bridge/ai-account.ts'
import { discountSpan, moneyLabel, priceLabel, subscriptionNote } from './billing-words.ts'
import { liveSubscription, type Membership, PLAN_NAMES, type Tier } from './plans.ts'

export interface OfferAction {
  readonly label: string
  readonly kind: 'sign-in' | 'subscribe' | 'switch' | 'manage'
  readonly tone: 'primary' | 'quiet'
}

/** What one plan shows to this user. */
export interface PlanOffer {
  /**
   * Null leaves the card without a status, as for a plan that can simply be bought.
   */
  readonly pill: 'Current plan' | 'Available' | 'Coming soon' | null
  readonly action: OfferAction | null
  readonly note: string | null
}

export interface PlanPrice {
  readonly price: string
  /** Present while a code lowers the price. */
  readonly deal?: { readonly regular: string; readonly percentOff: number; readonly note: string }
}

/** `current` is null while nobody is signed in, `billing` until it has been read. */
export function planOffer(plan: Tier, current: Tier | null, billing: Billing | null): PlanOffer {
  // The answer when nothing more is known; the returns below copy it and replace single fields.
  const plain: PlanOffer = { pill: plan === current ? 'Current plan' : null, action: null, note: null }
  if (plan === 'free') return { ...plain, pill: plain.pill ?? 'Available' }
  if (!billing) return plain
  if (!billing.available) return { ...plain, pill: plain.pill ?? 'Coming soon' }
  if (current === null) return { ...plain, action: { label: 'Sign in to subscribe', kind: 'sign-in', tone: 'quiet' } }

  const live = liveSubscription(billing.subscription)
  // This goes by the subscription, not by `current`: with an unpaid Pro subscription the user's
  // tier is Free, yet the Pro card must lead to managing it and not to a second subscription.
  if (live?.plan === plan) {
    const action = { label: 'Manage subscription', kind: 'manage', tone: 'quiet' } as const
    return { ...plain, action, note: subscriptionNote(live) }
  }
  // The user has this tier without a live subscription to it, for example as a grant, so there is
  // nothing to buy or to manage.
  if (plan === current) return plain
  if (!live) return { ...plain, action: { label: 'Subscribe', kind: 'subscribe', tone: 'primary' } }
  return plan === 'ultra'
    ? { ...plain, action: { label: `Upgrade to ${PLAN_NAMES[plan]}`, kind: 'switch', tone: 'primary' } }
    : { ...plain, action: { label: `Switch to ${PLAN_NAMES[plan]}`, kind: 'switch', tone: 'quiet' } }
}

/** A code counts for new subscriptions only: a change of plan keeps the discount that it has. */
export function planPrice(
  membership: Membership,
  billing: Billing | null,
  promo: Promo | null,
  offer: PlanOffer
): PlanPrice {
  const { plan } = membership
  const regular = priceLabel(membership, billing)
  if (plan === 'free' || offer.action?.kind !== 'subscribe' || !promo?.appliesTo.memberships || !promo.prices) {
    return { price: regular }
  }
  // The lowered price is the promo's own figure for the plan; percentOff is used for the words
  // alone.
  const { percentOff, code } = promo
  return {
    price: moneyLabel(promo.prices[plan]),
    deal: { regular, percentOff, note: `${percentOff}% off with ${code} ${discountSpan(promo)}` }
  }
}
