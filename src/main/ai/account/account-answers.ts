/*
 * Checks the account service's answers with zod and turns them into records with the program's own
 * field names. Small schemas for counts, times, prices and discount terms are combined into the
 * exported ones, which the account client hands to its requests. A value out of range fails the
 * whole answer, while some absent fields get a default. Billing that is switched off or has no
 * prices becomes `NO_BILLING`.
 */
import { z } from 'zod'
import { AI_PAID_PLANS, AI_PLANS, type Billing, type Promo } from '../../../bridge/ai-account.ts'
import { type StripeHost, stripePage } from './stripe-pages.ts'

// The service's answers, each checked and turned into the record that the program uses.

export const NO_BILLING: Billing = { available: false }

/**
 * `z.int()` refuses fractions and also integers too large to be held exactly.
 */
const count = z.int().min(0)
const email = z.string().min(3).max(320)

/** Milliseconds since the epoch, or null. A time without a zone is in UTC. */
const time = z.string().transform((text) => {
  // "2026-01-02T10:00:00" gets a Z, since `Date.parse` would otherwise take it as local time; a
  // text that ends in +02:00 keeps its offset.
  const zoned = /(?:Z|[+-]\d\d:?\d\d)$/.test(text) ? text : `${text}Z`
  // A bare date such as "2026-01-02" has no T and gives null, as does any other text that can't be
  // read. Null is a valid result here, so a schema that needs a time has to pipe it into
  // `z.number()`, as `quota` does.
  const parsed = /^\d{4}-\d\d-\d\dT/.test(text) ? Date.parse(zoned) : Number.NaN
  return Number.isNaN(parsed) ? null : parsed
})

/**
 * The defaults stand in for absent fields only; a null in `has_password` or `google` is refused.
 */
const user = z
  .object({
    email,
    plan: z.enum(AI_PLANS),
    has_password: z.boolean().default(true),
    google: z.boolean().default(false)
  })
  .transform(({ has_password, ...rest }) => ({ ...rest, hasPassword: has_password }))

/**
 * The result is flat, with the token beside the user's own fields.
 */
export const sessionAnswer = z
  .object({ token: z.string().min(20).max(500), user })
  .transform(({ token, user }) => ({ token, ...user }))

/**
 * Left without a transform because `signInCodeAnswer` extends it, and a transformed schema has no
 * `extend`.
 */
const codeSent = z.object({ status: z.literal('code_sent'), email, resend_after: count.max(3600) })

export const codeSentAnswer = codeSent.transform(({ email, resend_after }) => ({
  email,
  resendAfterSeconds: resend_after
}))

/**
 * Registering ends in one of two ways. The added `status` tells them apart, since a session has no
 * such field.
 */
export const registerAnswer = z.union([
  codeSentAnswer.transform((sent) => ({ status: 'code-sent' as const, ...sent })),
  sessionAnswer
])

export const signInCodeAnswer = codeSent
  .extend({ request: z.string().min(16).max(128), reference: z.string().regex(/^[\da-f]{8}$/) })
  .transform(({ email, resend_after, request, reference }) => ({
    email,
    resendAfterSeconds: resend_after,
    request,
    reference
  }))

/** Services from before extra credits send neither allowance nor credits. */
const quota = z
  .object({
    limit: count,
    used: count,
    resets_at: time.pipe(z.number()),
    allowance: count.optional(),
    credits: count.default(0)
  })
  .transform(({ resets_at, allowance, ...rest }) => ({
    ...rest,
    resetsAt: resets_at,
    allowance: allowance ?? rest.limit
  }))

export const accountAnswer = z.object({ user, quota }).transform(({ user, quota }) => ({ ...user, quota }))

export const creditPackId = z
  .string()
  .max(255)
  .regex(/^price_[A-Za-z\d]+$/)

const money = z.object({ unit_amount: count, currency: z.string().regex(/^[a-z]{3}$/) })
const discountedPrice = money.transform(({ unit_amount, currency }) => ({ amount: unit_amount, currency }))
/**
 * A regular price must be above 0. `discountedPrice` admits 0, which a discount of 100 percent can
 * lead to.
 */
const price = discountedPrice.refine(({ amount }) => amount > 0)
/**
 * Null turns both billing answers into `NO_BILLING`, even when `enabled` is true.
 */
const prices = z.object({ pro: price, ultra: price }).nullable()
/**
 * One malformed pack, or a thirteenth, fails the whole answer and not just that entry.
 */
const packs = z
  .array(
    money
      .extend({ id: creditPackId, tokens: z.int().positive() })
      .transform(({ unit_amount, ...rest }) => ({ ...rest, amount: unit_amount }))
  )
  .max(12)

const code = z.string().regex(/^[A-Z\d]{3,24}$/)
const percent = z.int().min(1).max(100)

/**
 * Kept as a plain object so that the referral and `promoAnswer` can extend it; they call `toTerms`
 * once their own fields are checked.
 */
const terms = z.object({
  code,
  percent_off: percent,
  duration: z.enum(['once', 'repeating', 'forever']),
  duration_in_months: z.int().positive().nullable(),
  applies_to: z.object({ memberships: z.boolean(), credits: z.boolean() })
})

function toTerms({ code, percent_off, duration, duration_in_months, applies_to }: z.infer<typeof terms>) {
  // Months sent along with "once" or "forever" are dropped. They may be null for "repeating" too,
  // so callers have to expect that.
  const durationInMonths = duration === 'repeating' ? duration_in_months : null
  return { code, percentOff: percent_off, duration, durationInMonths, appliesTo: applies_to }
}

/**
 * An end that is absent, null or unreadable comes out as null in each case.
 */
const discount = z
  .object({ code: code.nullable(), percent_off: percent, ends_at: time.nullish() })
  .transform(({ code, percent_off, ends_at }) => ({ code, percentOff: percent_off, endsAt: ends_at ?? null }))

/**
 * `status` is free text, so a state that the program doesn't know still passes, whereas an unknown
 * `plan` fails the answer.
 */
const subscription = z
  .object({
    plan: z.enum(AI_PAID_PLANS).nullable(),
    status: z.string().min(1).max(40),
    cancel_at_period_end: z.boolean(),
    current_period_end: time.nullish(),
    entitled: z.boolean(),
    discount: discount.nullable().default(null)
  })
  .transform(({ cancel_at_period_end, current_period_end, ...rest }) => ({
    ...rest,
    cancelAtPeriodEnd: cancel_at_period_end,
    periodEnd: current_period_end ?? null
  }))

const offer = z.object({ enabled: z.boolean(), prices })

/**
 * All fields are checked before the choice at the end, so a malformed subscription fails the
 * answer even when `enabled` is false. When billing is off, whatever else was sent is discarded.
 */
export const billingAnswer = offer
  .extend({
    customer: z.boolean(),
    subscription: subscription.nullable(),
    credits: z.object({ balance: count, packs }).nullable().default(null),
    referral: terms
      .extend({ uses: count })
      .transform((referral) => ({ ...toTerms(referral), uses: referral.uses }))
      .nullable()
      .default(null)
  })
  .transform(
    ({ enabled, prices, customer, ...rest }): Billing =>
      enabled && prices ? { available: true, prices, canManage: customer, ...rest } : NO_BILLING
  )

/**
 * This answer is asked for without a token, so everything that belongs to an account is filled in
 * as null or false.
 */
export const pricesAnswer = offer.transform(
  ({ enabled, prices }): Billing =>
    enabled && prices
      ? { available: true, prices, subscription: null, canManage: false, credits: null, referral: null }
      : NO_BILLING
)

export const promoAnswer = terms
  .extend({
    kind: z.enum(['campaign', 'referral']),
    prices: z.object({ pro: discountedPrice, ultra: discountedPrice }).nullable(),
    credit_packs: packs.nullable()
  })
  .transform(
    (promo): Promo => ({ ...toTerms(promo), kind: promo.kind, prices: promo.prices, packs: promo.credit_packs })
  )

export function pageAnswer(host: StripeHost) {
  // The pipe below demands a string, so when `stripePage` gives anything else the parse fails and
  // the caller never gets it as an address.
  const url = z.string().transform((url) => stripePage(url, host))
  return z.object({ url: url.pipe(z.string()) }).transform(({ url }) => url)
}

/**
 * For requests where only success counts: it accepts any content and yields undefined.
 */
export const anyAnswer = z.unknown().transform((): void => {})
