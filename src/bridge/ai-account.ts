/*
 * Describes the AI account, its sign-in, its own API key and its billing, as requests that are
 * answered and one push that reports the account. The plan lists are the only values that exist at
 * run time, and the plan types are derived from them. Most unions here have a tag, such as
 * signedIn, status or available, that must be checked before the other fields can be read.
 */
import type { AiKeyProvider, OwnKeyInput } from '../shared/own-key.ts'

/**
 * Both plan lists and both plan types grow from this one, and "as const" keeps the names from
 * widening to string. A plan added here also needs its price in PlanPrices, which names its plans
 * by hand.
 */
export const AI_PAID_PLANS = ['pro', 'ultra'] as const
export const AI_PLANS = ['free', 'member', ...AI_PAID_PLANS] as const
export type AiPlan = (typeof AI_PLANS)[number]
export type AiPaidPlan = (typeof AI_PAID_PLANS)[number]

export interface AiQuota {
  readonly limit: number
  readonly used: number
  readonly resetsAt: number
  readonly allowance: number
  readonly credits: number
}

/** The saved API key as the page may see it. */
export interface OwnKeyInfo {
  readonly provider: AiKeyProvider
  readonly baseUrl: string
  readonly model: string
  /**
   * A hint is all that is told of the key, which has no field here.
   */
  readonly keyHint: string
}

/**
 * ownKey stands on both sides, so a saved key can be there without anyone being signed in.
 */
export type AiAccount =
  | { readonly signedIn: false; readonly ownKey?: OwnKeyInfo }
  | {
      readonly signedIn: true
      readonly email: string
      readonly plan: AiPlan
      /** Null when the service could not be asked. */
      readonly quota: AiQuota | null
      readonly hasPassword?: boolean
      readonly google?: boolean
      readonly ownKey?: OwnKeyInfo
    }

/**
 * For code that has already checked signedIn and wants to read email, plan or quota without
 * checking again.
 */
export type SignedInAccount = Extract<AiAccount, { signedIn: true }>

export interface Credentials {
  readonly email: string
  readonly password: string
}

export interface CodeAndPassword extends Credentials {
  readonly code: string
}

/**
 * Only 'signed-in' brings an account. The two code statuses tell how many seconds must pass before
 * another code can be asked for, and the last two give nothing but the address.
 */
export type SignInResult =
  | { readonly status: 'signed-in'; readonly account: AiAccount }
  | { readonly status: 'code-sent' | 'code-needed'; readonly email: string; readonly resendAfterSeconds: number }
  | { readonly status: 'link-required' | 'account-exists'; readonly email: string }

export interface MailboxOption {
  readonly accountId: string
  readonly email: string
  readonly via: 'google' | 'code'
}

/**
 * The currency decides how the amount is shown: 1200 is 12.00 in US dollars but 1200 in yen, which
 * has no smaller unit in use.
 */
export interface Price {
  /** In the currency's minor unit. */
  readonly amount: number
  readonly currency: string
}

export interface PlanPrices {
  readonly pro: Price
  readonly ultra: Price
}

/**
 * A pack is itself a Price, so whatever shows a price can take it as it is.
 */
export interface CreditPack extends Price {
  readonly id: string
  readonly tokens: number
}

export interface PromoTerms {
  readonly percentOff: number
  readonly duration: 'once' | 'repeating' | 'forever'
  /**
   * The type does not tie this to duration, so null has to be handled even where that is
   * 'repeating'.
   */
  readonly durationInMonths: number | null
  readonly appliesTo: { readonly memberships: boolean; readonly credits: boolean }
  readonly code: string
}

export interface Promo extends PromoTerms {
  readonly kind: 'campaign' | 'referral'
  readonly prices: PlanPrices | null
  readonly packs: readonly CreditPack[] | null
}

/**
 * The plan can be null although there is a subscription, and entitled stands apart from status, so
 * neither should be worked out from the other.
 */
export interface Subscription {
  readonly plan: AiPaidPlan | null
  readonly status: string
  readonly cancelAtPeriodEnd: boolean
  readonly periodEnd: number | null
  readonly entitled: boolean
  readonly discount: {
    readonly code: string | null
    readonly percentOff: number
    readonly endsAt: number | null
  } | null
}

/**
 * With available true, subscription, credits and referral can still each be null on their own.
 */
export type Billing =
  | { readonly available: false }
  | {
      readonly available: true
      readonly prices: PlanPrices
      readonly subscription: Subscription | null
      readonly canManage: boolean
      readonly credits: { readonly balance: number; readonly packs: readonly CreditPack[] } | null
      readonly referral: (PromoTerms & { readonly uses: number }) | null
    }

/**
 * Requests that alter the sign-in or the key mostly answer the new AiAccount, the type that the
 * push carries too. Subscribing and buying answer nothing, so what came of them has to be read
 * from 'ai:get-billing'. An optional code is left out of the call when there is none.
 */
export interface AiAccountRequests {
  'ai:get-account': () => AiAccount
  'ai:sign-in': (credentials: Credentials) => AiAccount
  'ai:sign-up': (credentials: Credentials) => SignInResult
  'ai:confirm-sign-up': (input: CodeAndPassword) => AiAccount
  'ai:request-password-reset': (email: string) => { readonly email: string; readonly resendAfterSeconds: number }
  'ai:reset-password': (input: CodeAndPassword) => AiAccount
  'ai:change-password': (input: { readonly currentPassword: string; readonly newPassword: string }) => void
  'ai:google-options': () => { readonly available: boolean; readonly mailbox: string | null }
  'ai:google-sign-in': (input: { readonly browser?: boolean }) => SignInResult
  'ai:google-link': (password: string) => AiAccount
  'ai:google-cancel': () => void
  'ai:set-password-with-google': (newPassword: string) => void
  'ai:mailbox-options': () => { readonly available: boolean; readonly mailboxes: readonly MailboxOption[] }
  'ai:mailbox-sign-in': (accountId: string) => SignInResult
  'ai:mailbox-confirm': (code: string) => AiAccount
  'ai:mailbox-cancel': () => void
  'ai:sign-out': () => AiAccount
  'ai:set-own-key': (input: OwnKeyInput) => AiAccount
  'ai:remove-own-key': () => AiAccount
  'ai:get-billing': () => Billing
  'ai:check-promo': (code: string) => Promo
  'ai:subscribe': (plan: AiPaidPlan, code?: string) => void
  'ai:buy-credits': (pack: string, code?: string) => void
  'ai:manage-subscription': (plan?: AiPaidPlan) => void
}

export interface AiAccountPushes {
  'ai:account-event': AiAccount
}
