/*
 * Plays the billing side of the AI account: prices, promo codes, a membership and extra credits,
 * all held in memory. Purchases go through the shared demo member, which holds the account, its
 * plan and its credits, while the subscription and the used codes live in this closure. A code can
 * be checked freely with checkPromo, but it is spent only by a purchase, through redeem. Refusals
 * are thrown as errors with a message to show.
 */
import { addMonths } from 'date-fns'
import type { AiPaidPlan, CreditPack, Price, PromoTerms, Subscription } from '../../bridge/ai-account.ts'
import type { Bridge } from '../../bridge/bridge.ts'
import { type DemoMember, wait } from './demo-member.ts'

const SIGN_IN_FIRST = 'Sign in to Pelliwick AI in Settings → Account to choose a membership.'

const DEMO_PRICES = { pro: { amount: 1999, currency: 'eur' }, ultra: { amount: 4999, currency: 'eur' } }

const DEMO_PACKS: readonly CreditPack[] = [
  { id: 'price_demo150k', tokens: 150_000, amount: 499, currency: 'eur' },
  { id: 'price_demo320k', tokens: 320_000, amount: 999, currency: 'eur' },
  { id: 'price_demo700k', tokens: 700_000, amount: 1999, currency: 'eur' }
]

const HALF_PRICE_MEMBERSHIP = {
  percentOff: 50,
  duration: 'forever',
  durationInMonths: null,
  appliesTo: { memberships: true, credits: false }
} as const

const DEMO_PROMOS: readonly PromoTerms[] = [
  { code: 'WELCOME50', ...HALF_PRICE_MEMBERSHIP },
  {
    code: 'TOPUP20',
    percentOff: 20,
    duration: 'once',
    durationInMonths: null,
    appliesTo: { memberships: false, credits: true }
  }
]

/**
 * Kept out of DEMO_PROMOS, so findPromo has to recognise it by itself.
 */
const DEMO_REFERRAL = { code: 'MARA7K2Q', ...HALF_PRICE_MEMBERSHIP, uses: 2 }

/** No payment page opens: every purchase takes effect at once. */
export function createDemoBilling(member: DemoMember) {
  let subscription: Subscription | null = null
  // Holds “email:code” entries, so a code used by one account stays open to another.
  const usedCodes = new Set<string>()
  // Throws when nobody is signed in, which makes signing in a condition for checking a code as
  // well as for spending it.
  const redemption = (code: string) => `${member.require(SIGN_IN_FIRST).email}:${code}`

  const findPromo = (typed: string): PromoTerms => {
    // Spaces, hyphens and underscores don't count, nor does case: “welcome-50” is read as
    // WELCOME50.
    const code = typed.replace(/[\s_-]/g, '').toUpperCase()
    if (usedCodes.has(redemption(code))) throw new Error('You’ve already used this code.')
    if (code === DEMO_REFERRAL.code) throw new Error('This is your own code. Share it with friends instead.')
    const promo = DEMO_PROMOS.find((promo) => promo.code === code)
    if (!promo) throw new Error('This code isn’t valid. Check it and try again.')
    return promo
  }
  const redeem = (typed: string, purchase: keyof PromoTerms['appliesTo']): PromoTerms => {
    const promo = findPromo(typed)
    // Checked before the code is marked as used, so trying TOPUP20 on a membership doesn't spend
    // it.
    if (!promo.appliesTo[purchase]) {
      throw new Error(`This code can’t be used for ${purchase === 'credits' ? 'extra credits' : 'memberships'}.`)
    }
    usedCodes.add(redemption(promo.code))
    return promo
  }
  // Serves both a first purchase and a change of plan. Without a promo, the discount of the
  // running subscription carries over, so switching from pro to ultra keeps the half price.
  const buyPlan = (plan: AiPaidPlan, promo?: PromoTerms): void => {
    member.grant(member.require(SIGN_IN_FIRST), plan)
    subscription = {
      plan,
      status: 'active',
      cancelAtPeriodEnd: false,
      periodEnd: addMonths(Date.now(), 1).getTime(),
      entitled: true,
      discount: promo
        ? { code: promo.code, percentOff: promo.percentOff, endsAt: null }
        : (subscription?.discount ?? null)
    }
  }

  return {
    async getBilling() {
      const { account } = member
      const prices = { available: true, prices: DEMO_PRICES } as const
      // Plan prices are given to signed-out visitors too; credits and the referral code need an
      // account.
      if (!account.signedIn) return { ...prices, subscription: null, canManage: false, credits: null, referral: null }
      const credits = { balance: member.creditsOf(account.email), packs: DEMO_PACKS }
      return { ...prices, subscription, canManage: subscription !== null, credits, referral: DEMO_REFERRAL }
    },
    async checkPromo(code) {
      await wait()
      const promo = findPromo(code)
      // Rounds the discount, not the result, so amounts stay whole: 50% off 1999 takes off 999.5,
      // rounded to 1000, and leaves 999; 20% off 499 takes off 100 and leaves 399.
      const lowered = <Priced extends Price>(price: Priced): Priced => ({
        ...price,
        amount: price.amount - Math.round((price.amount * promo.percentOff) / 100)
      })
      const { memberships, credits } = promo.appliesTo
      return {
        ...promo,
        kind: 'campaign',
        prices: memberships ? { pro: lowered(DEMO_PRICES.pro), ultra: lowered(DEMO_PRICES.ultra) } : null,
        packs: credits ? DEMO_PACKS.map(lowered) : null
      }
    },
    async subscribe(plan, code) {
      await wait()
      // The code is redeemed before buyPlan runs, so a refused code leaves the membership as it
      // was. An empty code counts as none.
      buyPlan(plan, code ? redeem(code, 'memberships') : undefined)
    },
    async buyCredits(packId, code) {
      await wait()
      const account = member.require('Sign in to Pelliwick AI in Settings → Account to buy extra credits.')
      // An unknown pack has to fail before redeem, or the code would be spent on nothing.
      const pack = DEMO_PACKS.find(({ id }) => id === packId)
      if (!pack) throw new Error('This credit pack is no longer on sale.')
      if (code) redeem(code, 'credits')
      member.addCredits(account.email, pack.tokens)
      member.grant(account, account.plan)
    },
    async manageSubscription(plan) {
      // Without a plan, the call only checks that there is a subscription and changes nothing.
      if (!subscription) throw new Error('Subscribe to a plan before managing your membership.')
      if (plan) buyPlan(plan)
    }
  } satisfies Partial<Bridge['ai']>
}
