/*
 * Opens payment pages in the browser and finds out afterwards what came of them. startPurchase
 * takes a snapshot of the billing state, opens the page, and hands both to watch, which compares
 * fresh snapshots with it until something has changed, time runs out or the account changes. The
 * store's busy value covers the opening of the page, and pending covers the wait after it. There
 * is one watch at a time, kept in endWatch.
 */
import { singleFlight } from '../../../shared/single-flight.ts'
import { useApp } from '../../state/app.ts'
import { getBridge } from '../../state/bridge.ts'
import { toastError } from '../../state/toast-error.ts'
import { useUi } from '../../state/ui.ts'
import { useRequest } from '../../state/use-request.ts'
import {
  billingOf,
  clearPromo,
  currentAccount,
  type Purchase,
  promoFor,
  refreshBilling,
  useBilling
} from './billing-store.ts'
import { type BillingSnapshot, purchaseOutcome } from './purchase-outcome.ts'

const BILLING_POLL_MS = 5000
/**
 * Ten minutes, or 120 polls.
 */
const BILLING_WATCH_MS = 600_000

export const PENDING_NOTES: Readonly<Record<Purchase['action'], string>> = {
  subscribe: 'Finish paying in your browser. This page updates once Stripe confirms it.',
  switch: 'Confirm the change in your browser. This page updates once Stripe confirms it.',
  manage: 'Stripe opened in your browser. Changes show here when you come back.',
  credits: 'Finish paying in your browser. Your credits show here once Stripe confirms it.'
}

/**
 * Ends the running watch, and is undefined when there is none. A check also compares it with its
 * own end function to learn whether its watch is still the current one.
 */
let endWatch: (() => void) | undefined

/** For a button, which is disabled while the page opens and gets the keyboard back afterwards. */
export function useBuy(): (purchase: Purchase) => void {
  const { run } = useRequest()
  return (purchase) => void run(() => startPurchase(purchase))
}

/** Opens the payment page in the user's browser, and looks out for what they do there. Never fails. */
export async function startPurchase(purchase: Purchase): Promise<void> {
  const account = currentAccount()
  // Taken before the page opens, so that even a quick payment shows up as a change. Billing that
  // is unread or unavailable counts as no subscription and no credits.
  const before = snapshotOf(account) ?? { subscription: null, credits: 0 }
  useBilling.setState({ busy: purchase })
  try {
    await openPage(purchase)
    // Opening takes time, and the user may have switched accounts meanwhile; the purchase is then
    // not awaited under the new one.
    if (account === currentAccount()) watch(account, before, purchase)
  } catch (error) {
    toastError(error)
  } finally {
    useBilling.setState({ busy: null })
  }
}

function openPage(purchase: Purchase): Promise<void> {
  const { ai } = getBridge()
  const code = promoFor(purchase.action === 'credits' ? 'credits' : 'memberships')?.code
  // Spread into the calls below, so that without a code the argument is left out altogether
  // instead of being passed as undefined.
  const codeIfAny: [code?: string] = code === undefined ? [] : [code]
  switch (purchase.action) {
    case 'subscribe':
      return ai.subscribe(purchase.plan, ...codeIfAny)
    case 'switch':
      return ai.manageSubscription(purchase.plan)
    case 'manage':
      return ai.manageSubscription()
    case 'credits':
      return ai.buyCredits(purchase.pack, ...codeIfAny)
  }
}

/** Nobody tells the program of a payment: it asks now and then, and whenever the user comes back. */
function watch(account: string | null, first: BillingSnapshot, purchase: Purchase): void {
  // Comes first, because ending the old watch sets pending to null, which would otherwise wipe out
  // the purchase set at the bottom.
  endWatch?.()
  const startedAt = Date.now()
  let before = first

  const check = singleFlight(async () => {
    await refreshBilling().catch((error: unknown) => {
      console.error('[pelliwick] Could not refresh the membership after Stripe.', error)
    })
    // The watch may have ended or been replaced during the refresh; its late answer must then
    // neither show a toast nor clear a code.
    if (endWatch !== end) return
    // If billing cannot be read at the moment, the last state stands in for it, which counts as no
    // change.
    const now = snapshotOf(account) ?? before
    const outcome = purchaseOutcome(before, now, purchase.action)
    // Credits that are spent meanwhile must not hide those that are bought.
    before = { ...before, credits: now.credits }
    if (outcome || Date.now() - startedAt >= BILLING_WATCH_MS) end()
    if (outcome?.message) useUi.getState().pushToast({ message: outcome.message })
    // A held code is dropped only if it applies to what was bought, so a code for credits outlasts
    // a new membership.
    if (outcome?.bought && promoFor(outcome.bought)) clearPromo()
  })
  const checkNow = () => void check()

  const timer = setInterval(checkNow, BILLING_POLL_MS)
  window.addEventListener('focus', checkNow)
  // Runs on each change of the app's state, and ends the watch as soon as another account, or
  // none, is signed in.
  const stopFollowing = useApp.subscribe(() => account === currentAccount() || end())
  const end = () => {
    clearInterval(timer)
    window.removeEventListener('focus', checkNow)
    stopFollowing()
    endWatch = undefined
    useBilling.setState({ pending: null })
  }
  endWatch = end
  useBilling.setState({ pending: purchase })
}

/**
 * Null means that billing is unread or unavailable, which callers must tell apart from a balance
 * of 0.
 */
function snapshotOf(account: string | null): BillingSnapshot | null {
  const billing = billingOf(account)
  return billing?.available ? { subscription: billing.subscription, credits: billing.credits?.balance ?? 0 } : null
}
