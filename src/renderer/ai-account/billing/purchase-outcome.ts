import type { Promo, Subscription } from '../../../bridge/ai-account.ts'
import type { Purchase } from './billing-store.ts'
import { grouped } from './billing-words.ts'
import { liveSubscription, PLAN_NAMES } from './plans.ts'

/** What a purchase changes. */
export interface BillingSnapshot {
  readonly subscription: Subscription | null
  readonly credits: number
}

export interface PurchaseOutcome {
  readonly message?: string
  /** What was bought, where a code for it is now used up. */
  readonly bought?: keyof Promo['appliesTo']
}

const COMPARED = ['plan', 'status', 'entitled', 'cancelAtPeriodEnd'] as const

/** What has come of a visit to a payment page; null while nothing has. Spending credits is no news. */
export function purchaseOutcome(
  before: BillingSnapshot,
  now: BillingSnapshot,
  action: Purchase['action']
): PurchaseOutcome | null {
  const added = now.credits - before.credits
  const { subscription: was } = before
  const { subscription: is } = now
  if (added <= 0 && !subscriptionChanged(was, is)) return null

  if (action === 'credits' && added > 0) {
    return { message: `${grouped(added)} extra AI tokens added. Thank you!`, bought: 'credits' }
  }
  if (is?.entitled && is.plan && (is.plan !== was?.plan || !was.entitled)) {
    const message = `Your ${PLAN_NAMES[is.plan]} membership is active. Thank you!`
    return { message, ...(action === 'subscribe' && { bought: 'memberships' }) }
  }
  if (is?.cancelAtPeriodEnd && !was?.cancelAtPeriodEnd) {
    return { message: 'Your membership won’t renew. It stays active until the end of the paid period.' }
  }
  return {}
}

function subscriptionChanged(was: Subscription | null, is: Subscription | null): boolean {
  // A new subscription exists before its payment is through.
  if (!liveSubscription(was) && !is?.entitled) return false
  return COMPARED.some((field) => was?.[field] !== is?.[field])
}
