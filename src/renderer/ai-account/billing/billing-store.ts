import { create } from 'zustand'
import type { AiPaidPlan, Billing, Promo } from '../../../bridge/ai-account.ts'
import { useApp } from '../../state/app.ts'
import { getBridge } from '../../state/bridge.ts'
import { refreshAiAccount } from '../load-ai-account.ts'
import { signedInEmail } from './plans.ts'

/** What the user does on a payment page. */
export type Purchase =
  | { readonly action: 'subscribe' | 'switch'; readonly plan: AiPaidPlan }
  | { readonly action: 'manage' }
  | { readonly action: 'credits'; readonly pack: string }

interface BillingState {
  /** The last reading and whose it is. For any other account it counts as not read: ask `billingOf`. */
  readonly read: { readonly billing: Billing; readonly account: string | null } | null
  /** The purchase whose page is being opened. */
  readonly busy: Purchase | null
  /** The purchase whose result is awaited. */
  readonly pending: Purchase | null
  readonly promo: Promo | null
  readonly promoAccount: string | null
}

export const useBilling = create<BillingState>()(() => ({
  read: null,
  busy: null,
  pending: null,
  promo: null,
  promoAccount: null
}))

/** The signed-in address; null stands for nobody. */
export function currentAccount(): string | null {
  return signedInEmail(useApp.getState().ai)
}

export function billingOf(account: string | null, { read } = useBilling.getState()): Billing | null {
  return read?.account === account ? read.billing : null
}

/** The billing of whoever is signed in now; null until it has been read. */
export function useCurrentBilling(): Billing | null {
  const account = useApp(({ ai }) => signedInEmail(ai))
  return useBilling((state) => billingOf(account, state))
}

/** Balance and packs, where the service has extra credits. Only such a service knows codes, too. */
export function useCredits() {
  const billing = useCurrentBilling()
  return billing?.available ? billing.credits : null
}

/** Never fails; what was read before stays. */
export async function loadBilling(): Promise<void> {
  const account = currentAccount()
  try {
    const billing = await getBridge().ai.getBilling()
    if (account === currentAccount()) useBilling.setState({ read: { billing, account } })
  } catch (error) {
    console.error('[pelliwick] Could not read the membership status.', error)
  }
}

export async function refreshBilling(): Promise<void> {
  await loadBilling()
  await refreshAiAccount()
}

/** Fails with the service's refusal. */
export async function applyPromo(code: string): Promise<void> {
  const promoAccount = currentAccount()
  useBilling.setState({ promo: await getBridge().ai.checkPromo(code), promoAccount })
}

export function clearPromo(): void {
  useBilling.setState({ promo: null, promoAccount: null })
}

export function forgetPromoUnlessFor(account: string | null): void {
  const { promo, promoAccount } = useBilling.getState()
  if (promo && promoAccount !== account) clearPromo()
}

export function promoFor(purchase: keyof Promo['appliesTo'], { promo } = useBilling.getState()): Promo | null {
  return promo?.appliesTo[purchase] ? promo : null
}
