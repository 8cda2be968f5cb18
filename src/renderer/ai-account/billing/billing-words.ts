/*
 * Turns billing figures into the sentences and labels that the settings cards show. The functions
 * are pure: each takes a reading or part of it and returns text, or null where there is nothing to
 * say. Amounts run through moneyLabel, days through date-fns, and promo terms through
 * discountSpan, which serves both the user's own code and the one for friends. Numbers and dates
 * are written the American way, whatever the system's language.
 */
import { format } from 'date-fns'
import type { AiQuota, Billing, Price, PromoTerms, Subscription } from '../../../bridge/ai-account.ts'
import type { Membership } from './plans.ts'

/** The currencies whose amounts have no minor unit at the payment provider. */
const ZERO_DECIMAL = 'bif clp djf gnf jpy kmf krw mga pyg rwf ugx vnd vuv xaf xof xpf'.split(' ')
/**
 * Both lists hold lower-case codes and are compared as they stand, so an upper-case code would
 * match neither and count as having two decimals.
 */
const THREE_DECIMAL = ['bhd', 'jod', 'kwd', 'omr', 'tnd']

export function grouped(count: number): string {
  return count.toLocaleString('en-US')
}

export function resetDay({ resetsAt }: AiQuota): string {
  return format(resetsAt, 'MMM d')
}

export function fullDate(time: number | Date): string {
  return format(time, 'MMM d, yyyy')
}

/**
 * The amount counts minor units. 999 in eur is divided by 100 and shown as €9.99, 500 in jpy stays
 * ¥500, and 1250 in kwd becomes 1.250.
 */
export function moneyLabel({ amount, currency }: Price): string {
  const decimals = ZERO_DECIMAL.includes(currency) ? 0 : THREE_DECIMAL.includes(currency) ? 3 : 2
  const units = amount / 10 ** decimals
  // Whole amounts drop their decimals, so 1000 in eur reads €10 and not €10.00; any other amount
  // keeps the full number for its currency.
  const digits = Number.isInteger(units) ? 0 : decimals
  return units.toLocaleString('en-US', {
    style: 'currency',
    currency: currency.toUpperCase(),
    minimumFractionDigits: digits,
    maximumFractionDigits: digits
  })
}

/** The regular price of a month. */
export function priceLabel({ plan, monthlyPriceEur }: Membership, billing: Billing | null): string {
  // Without prices from the service, the plan's built-in euro price stands in.
  if (!billing?.available) return `€${monthlyPriceEur}`
  // The free plan has no entry to look up, so its zero borrows the currency of pro and matches the
  // paid cards beside it.
  return moneyLabel(plan === 'free' ? { amount: 0, currency: billing.prices.pro.currency } : billing.prices[plan])
}

export function discountSpan({ duration, durationInMonths }: PromoTerms, who: 'you' | 'they' = 'you'): string {
  if (duration === 'forever') return `for as long as ${who} stay subscribed`
  // A repeating discount without a month count, and any other kind that is not forever, count as
  // one month.
  const months = duration === 'repeating' ? (durationInMonths ?? 1) : 1
  return months === 1 ? 'for the first month' : `for the first ${months} months`
}

/** How a subscription stands: its next date and its discount, or the payment that failed. */
export function subscriptionNote({ entitled, cancelAtPeriodEnd, periodEnd, discount }: Subscription): string | null {
  // A failed payment hides everything else: neither date nor discount is mentioned until the
  // subscription is entitled again.
  if (!entitled) return 'Your last payment didn’t go through. Update your payment method in Manage subscription.'
  const date = periodEnd === null ? null : fullDate(periodEnd)
  // Without a period end, a cancelled subscription still says that it won't renew, while a running
  // one gives null here.
  const state = cancelAtPeriodEnd ? `${date ? `Ends ${date}. ` : ''}It won’t renew.` : date && `Renews ${date}`
  // The filter drops missing parts so that no separator is left dangling; if both are missing, the
  // empty string becomes null.
  return [state, discount && subscriptionDiscountNote(discount)].filter(Boolean).join(' · ') || null
}

export function membershipNote(billing: Billing): string {
  return billing.available
    ? 'Payments are handled by Stripe, in your local currency where it is offered; checkout shows the final price for your location. Switch plans or cancel anytime in Manage subscription. Member support is coming soon.'
    : 'Membership purchasing and member support are coming soon.'
}

/** What a code takes off for the user. */
export function promoSummary(promo: PromoTerms): string {
  const { memberships, credits } = promo.appliesTo
  if (!memberships) return `${promo.percentOff}% off extra credits`
  return `${promo.percentOff}% off memberships ${discountSpan(promo)}${credits ? ', and off extra credits' : ''}`
}

/** What the user's invite code takes off for a friend. */
export function inviteOffer(referral: PromoTerms): string {
  const { memberships, credits } = referral.appliesTo
  if (!memberships) return `${referral.percentOff}% off extra credits`
  const what = credits ? 'their membership and extra credits' : 'their membership'
  return `${referral.percentOff}% off ${what} ${discountSpan(referral, 'they')}`
}

export function usesLine(uses: number): string {
  if (uses <= 0) return 'Nobody has used your code yet. You’ll see here when someone does.'
  return uses === 1 ? '1 person has used your code.' : `${grouped(uses)} people have used your code.`
}

function subscriptionDiscountNote({ percentOff, code, endsAt }: NonNullable<Subscription['discount']>): string {
  return `${percentOff}% off${code === null ? '' : ` with ${code}`}${endsAt === null ? '' : ` until ${fullDate(endsAt)}`}`
}
