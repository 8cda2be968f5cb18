/*
 * Holds the demo's sign-in state in one place: the account, an own key, and the credits and
 * welcome bonuses by address. A change of account goes through become, which swaps the whole
 * object and returns the new view. Quotas are worked out when an account object is made, so added
 * credits show in the limit only after a step such as grant computes it again.
 */
import { addMonths, startOfMonth } from 'date-fns'
import type { AiAccount, AiPlan, AiQuota, OwnKeyInfo, SignedInAccount } from '../../bridge/ai-account.ts'
import { DEMO_USER } from './people.ts'

const DEMO_AI_DELAY_MS = 250
const WELCOME_BONUS_TOKENS = 100_000

const DEMO_QUOTA_LIMITS: Readonly<Record<AiPlan, number>> = {
  free: 200_000,
  member: 2_000_000,
  pro: 5_000_000,
  ultra: 20_000_000
}

/** About as long as a service would take. */
export function wait(times = 1): Promise<void> {
  return new Promise((resolve) => setTimeout(resolve, times * DEMO_AI_DELAY_MS))
}

/** Who is signed in to the demo, and what each address owns. The own key and the credits outlive a sign-out. */
export class DemoMember {
  #signedIn: SignedInAccount | null = {
    signedIn: true,
    email: DEMO_USER.email,
    plan: 'member',
    quota: quotaOf('member', 0, 18_450)
  }
  #ownKey: OwnKeyInfo | null = null
  readonly #credits = new Map<string, number>()
  readonly #welcomed = new Set<string>()

  get account(): AiAccount {
    // The own key is added only when one is set, and for a signed-out user too.
    return { ...(this.#signedIn ?? { signedIn: false }), ...(this.#ownKey && { ownKey: this.#ownKey }) }
  }

  /**
   * For steps that can't go on without an account; the refusal becomes the message of the error.
   */
  require(refusal: string): SignedInAccount {
    if (!this.#signedIn) throw new Error(refusal)
    return this.#signedIn
  }

  become(account: SignedInAccount | null): AiAccount {
    this.#signedIn = account
    return this.account
  }

  signIn(email: string, plan: AiPlan): AiAccount {
    return this.become({ signedIn: true, email, plan, quota: quotaOf(plan, 0, 0) })
  }

  /** Signs in on the free plan; the first time, with a bonus. */
  welcome(email: string, ways: Pick<SignedInAccount, 'hasPassword' | 'google'> = {}): AiAccount {
    // The bonus is booked before the quota is worked out: a first welcome gives a limit of 200,000
    // + 100,000 = 300,000 tokens, and a second one for the same address adds nothing.
    if (!this.#welcomed.has(email)) this.addCredits(email, WELCOME_BONUS_TOKENS)
    this.#welcomed.add(email)
    return this.become({
      signedIn: true,
      email,
      plan: 'free',
      quota: quotaOf('free', this.creditsOf(email), 0),
      ...ways
    })
  }

  /** Works the quota out anew, after a purchase. */
  grant(account: SignedInAccount, plan: AiPlan): void {
    this.become({ ...account, plan, quota: quotaOf(plan, this.creditsOf(account.email), account.quota?.used ?? 0) })
  }

  creditsOf(email: string): number {
    return this.#credits.get(email) ?? 0
  }

  addCredits(email: string, tokens: number): void {
    this.#credits.set(email, this.creditsOf(email) + tokens)
  }

  setOwnKey(ownKey: OwnKeyInfo | null): AiAccount {
    this.#ownKey = ownKey
    return this.account
  }
}

function quotaOf(plan: AiPlan, credits: number, used: number): AiQuota {
  const allowance = DEMO_QUOTA_LIMITS[plan]
  // date-fns clamps the day when it adds a month, so 31 January becomes the last day of February
  // and then 1 February at local midnight, and no month is skipped.
  const resetsAt = startOfMonth(addMonths(Date.now(), 1)).getTime()
  return { limit: allowance + credits, used, resetsAt, allowance, credits }
}
