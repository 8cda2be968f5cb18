/*
 * Checks the words that a user reads about plans: the pill and button of each offer, the note of a
 * subscription, prices, and the text of the quota prompt. The cases are tables of input and
 * expected text, fed to the real functions with nothing mocked. The billing helper builds the
 * state that the offers and notes start from, and one fixed day in March serves as period end,
 * discount end and quota reset.
 */
import { expect, test } from 'vitest'
import type { Billing, Subscription } from '../../../bridge/ai-account.ts'
import { moneyLabel } from './billing-words.ts'
import { planOffer } from './plan-offer.ts'
import type { Tier } from './plans.ts'
import { promptCopy } from './prompt-copy.ts'

/**
 * Months count from 0, so 2 is March. The time is noon on the local clock, well away from either
 * midnight.
 */
const MARCH_5 = new Date(2027, 2, 5, 12).getTime()
const price = { amount: 1999, currency: 'eur' }

/**
 * No argument means no subscription at all, while an empty object means a running Pro one. This is
 * what tells the row of the granted plan from the row 'on Pro'.
 */
function billing(changes?: Partial<Subscription>): Billing {
  const running = { status: 'active', cancelAtPeriodEnd: false, periodEnd: MARCH_5, entitled: true, discount: null }
  const subscription = changes ? { plan: 'pro' as const, ...running, ...changes } : null
  const prices = { pro: price, ultra: price }
  return { available: true, prices, subscription, canManage: true, credits: null, referral: null }
}

// The expected strings stand for Free, Pro and Ultra, in this order. Each joins the pill and the
// button's label, leaving out what is null, so '' is a card with neither.
test.each<[string, Tier | null, Billing | null, string[]]>([
  ['billing not read', 'pro', null, ['Available', 'Current plan', '']],
  ['nothing on sale', 'free', { available: false }, ['Current plan', 'Coming soon', 'Coming soon']],
  ['signed out', null, billing(), ['Available', 'Sign in to subscribe', 'Sign in to subscribe']],
  ['a plan that was granted', 'pro', billing(), ['Available', 'Current plan', 'Subscribe']],
  ['on Pro', 'pro', billing({}), ['Available', 'Current plan, Manage subscription', 'Upgrade to Ultra']],
  [
    'on Ultra',
    'ultra',
    billing({ plan: 'ultra' }),
    ['Available', 'Switch to Pro', 'Current plan, Manage subscription']
  ],
  ['unpaid', 'free', billing({ entitled: false }), ['Current plan', 'Manage subscription', 'Upgrade to Ultra']],
  ['ended', 'free', billing({ status: 'canceled' }), ['Current plan', 'Subscribe', 'Subscribe']]
])('the offers: %s', (_name, current, held, shown) => {
  const offers = (['free', 'pro', 'ultra'] as const).map((plan) => planOffer(plan, current, held))
  expect(offers.map(({ pill, action }) => [pill, action?.label].filter(Boolean).join(', '))).toEqual(shown)
})

const discount = { code: 'HALF', percentOff: 50, endsAt: MARCH_5 }

// The last row has a discount as well, to show that the payment warning stands without it.
test.each<[Partial<Subscription>, string | null]>([
  [{}, 'Renews Mar 5, 2027'],
  [{ periodEnd: null }, null],
  [{ cancelAtPeriodEnd: true, discount }, 'Ends Mar 5, 2027. It won’t renew. · 50% off with HALF until Mar 5, 2027'],
  [
    { entitled: false, discount },
    'Your last payment didn’t go through. Update your payment method in Manage subscription.'
  ]
])('the note of a subscription with %o', (changes, note) => {
  expect(planOffer('pro', 'pro', billing(changes)).note).toBe(note)
})

// Amounts count the currency's smallest unit: 1950 is 19.50 euros, 1000 is 1,000 yen, which has no
// smaller unit, and 5990 is 5.990 dinars, which have three decimals. Whole amounts such as $20
// drop the zeros.
test.each([
  [1950, 'eur', '€19.50'],
  [2000, 'usd', '$20'],
  [1000, 'jpy', '¥1,000'],
  [5990, 'kwd', 'KWD\u{a0}5.990']
])('%i %s is %s', (amount, currency, label) => {
  expect(moneyLabel({ amount, currency })).toBe(label)
})

// The first date is valid and wins over the quota's March 5. The second names month 13, so the
// quota's own day is used.
test.each([
  [
    'It exceeds your remaining quota, which resets on 2027-03-01.',
    /^This request exceeds your remaining Pro.* on Mar 1, 2027\.$/
  ],
  ['Quota used up. It resets on 2027-13-01.', /^You’ve reached your Pro.* on Mar 5\.$/]
])('the prompt after "%s"', (detail, description) => {
  const quota = { limit: 1, used: 1, resetsAt: MARCH_5, allowance: 1, credits: 0 }
  expect(promptCopy({ reason: 'quota', detail }, 'pro', quota).description).toMatch(description)
})
