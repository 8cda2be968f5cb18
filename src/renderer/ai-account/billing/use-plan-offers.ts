/*
 * Joins the fixed list of memberships with the offer and the price that hold for one account, and
 * loads the billing data that both are worked out from. The hook answers at once with what the
 * billing store holds, and again when the load has ended.
 */
import { useEffect, useState } from 'react'
import type { AiAccount } from '../../../bridge/ai-account.ts'
import { forgetPromoUnlessFor, loadBilling, useBilling, useCurrentBilling } from './billing-store.ts'
import { type PlanOffer, type PlanPrice, planOffer, planPrice } from './plan-offer.ts'
import { AI_MEMBERSHIPS, type Membership, membershipTier, signedInEmail } from './plans.ts'

export type OfferedPlan = Membership & PlanOffer & PlanPrice

/** The plans as this account sees them. Billing is read when they are shown, and again for another account. */
export function usePlanOffers(account: AiAccount | null) {
  const email = signedInEmail(account)
  const billing = useCurrentBilling()
  const promo = useBilling(({ promo }) => promo)
  // Undefined equals neither an email nor null, so billingLoaded stays false until a first load
  // has ended, even with no one signed in.
  const [loadedFor, setLoadedFor] = useState<string | null>()

  useEffect(() => {
    // Each run of the effect has its own flag, so a slow load for the previous email can't mark
    // billing as loaded after the account has changed.
    let shown = true
    forgetPromoUnlessFor(email)
    void loadBilling().then(() => shown && setLoadedFor(email))
    return () => {
      shown = false
    }
  }, [email])

  const current = account?.signedIn ? membershipTier(account.plan) : null
  const plans = AI_MEMBERSHIPS.map((membership): OfferedPlan => {
    const offer = planOffer(membership.plan, current, billing)
    return { ...membership, ...offer, ...planPrice(membership, billing, promo, offer) }
  })
  return { current, billing, billingLoaded: loadedFor === email, plans }
}

export function canSubscribe(plans: readonly PlanOffer[]): boolean {
  return plans.some(({ action }) => action?.kind === 'subscribe')
}
