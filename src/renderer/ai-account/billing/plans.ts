import type { AiAccount, AiPaidPlan, AiPlan, Subscription } from '../../../bridge/ai-account.ts'

export type Tier = 'free' | AiPaidPlan

export interface Membership {
  readonly plan: Tier
  /** The list price, shown only while the service names none. */
  readonly monthlyPriceEur: number
  /** What the card promises; what is granted is the account's quota. */
  readonly monthlyTokens: number
}

/** From the smallest to the largest. */
export const AI_MEMBERSHIPS = [
  { plan: 'free', monthlyPriceEur: 0, monthlyTokens: 50_000 },
  { plan: 'pro', monthlyPriceEur: 19.99, monthlyTokens: 2_000_000 },
  { plan: 'ultra', monthlyPriceEur: 49.99, monthlyTokens: 5_000_000 }
] as const satisfies readonly Membership[]

export const TIER_RANK: Readonly<Record<Tier, number>> = { free: 0, pro: 1, ultra: 2 }

export const PLAN_NAMES: Readonly<Record<AiPaidPlan, string>> = { pro: 'Pro', ultra: 'Ultra' }

const ENDED = ['canceled', 'incomplete_expired']

export function membershipTier(plan: AiPlan): Tier {
  return plan === 'member' ? 'pro' : plan
}

export function signedInEmail(account: AiAccount | null): string | null {
  return account?.signedIn ? account.email : null
}

/** One that has ended counts as none. */
export function liveSubscription(subscription: Subscription | null): Subscription | null {
  return subscription && !ENDED.includes(subscription.status) ? subscription : null
}
