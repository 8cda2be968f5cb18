/*
 * Follows a purchase from the opened payment page to the toast, with the real store and watch code
 * and a service whose answers are mocked. Time is faked, so the ten minutes of waiting pass at
 * once. Each test starts a purchase, lets the service report something new, and then looks at two
 * things: the toasts, and whether the store still has a pending purchase.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { AiAccount, Subscription } from '../../../bridge/ai-account.ts'
import { createDemoBridge } from '../../demo/demo-bridge.ts'
import { useApp } from '../../state/app.ts'
import { getBridge, provideDemoBridge } from '../../state/bridge.ts'
import { useUi } from '../../state/ui.ts'
import { billingOf, loadBilling, useBilling } from './billing-store.ts'
import { startPurchase } from './purchase.ts'

// Has to come before getBridge is called below, as it provides the bridge.
provideDemoBridge(createDemoBridge)

const { ai } = getBridge()
const ANN: AiAccount = { signedIn: true, email: 'ann@mail.test', plan: 'free', quota: null }
/**
 * The state between subscribing and paying: the subscription exists but does not entitle to
 * anything yet.
 */
const UNPAID: Subscription = {
  plan: 'pro',
  status: 'incomplete',
  cancelAtPeriodEnd: false,
  periodEnd: null,
  entitled: false,
  discount: null
}

const toasts = () => useUi.getState().toasts.map(({ message }) => message)
const waiting = () => useBilling.getState().pending !== null

/** What the service says from now on; then the time passes until the window has asked. */
async function serviceReports(balance: number, subscription: Subscription | null = null) {
  const price = { amount: 1999, currency: 'eur' }
  vi.spyOn(ai, 'getBilling').mockResolvedValue({
    available: true,
    prices: { pro: price, ultra: price },
    subscription,
    canManage: false,
    credits: { balance, packs: [] },
    referral: null
  })
  // The same length as the poll interval in purchase.ts, so a running watch asks once.
  await vi.advanceTimersByTimeAsync(5000)
}

beforeEach(async () => {
  vi.useFakeTimers()
  vi.spyOn(ai, 'getAccount').mockResolvedValue(ANN)
  vi.spyOn(ai, 'subscribe').mockResolvedValue()
  vi.spyOn(ai, 'buyCredits').mockResolvedValue()
  useApp.setState({ ai: ANN })
  // The balance must be set before billing is loaded: the 200,000 become the snapshot that later
  // reports are compared with.
  await serviceReports(200_000)
  await loadBilling()
})
afterEach(() => {
  // Signing out also ends a watch that a test has left running, while the fake timers are still in
  // place.
  useApp.setState({ ai: null })
  useUi.setState({ toasts: [] })
  vi.useRealTimers()
  vi.restoreAllMocks()
})

test('credits that are spent meanwhile neither end the wait nor hide the purchase', async () => {
  await startPurchase({ action: 'credits', pack: 'price_small' })
  // Spending 190,000 is no news, but it moves the baseline to 10,000. The next report of 160,000
  // then counts as 150,000 bought; against the first 200,000 it would look like a loss.
  await serviceReports(10_000)
  expect(waiting()).toBe(true)
  await serviceReports(160_000)
  expect(toasts()).toEqual(['150,000 extra AI tokens added. Thank you!'])
  expect(waiting()).toBe(false)
})

test('a new subscription counts once its payment is through', async () => {
  await startPurchase({ action: 'subscribe', plan: 'pro' })
  await serviceReports(200_000, UNPAID)
  expect(waiting()).toBe(true)
  await serviceReports(200_000, { ...UNPAID, status: 'active', entitled: true })
  expect(toasts()).toEqual(['Your Pro membership is active. Thank you!'])
})

test('a moment without billing is no purchase, and the wait ends after ten minutes', async () => {
  await startPurchase({ action: 'credits', pack: 'price_small' })
  vi.spyOn(ai, 'getBilling').mockResolvedValueOnce({ available: false })
  // 595 seconds are 119 polls, one short of the limit; the 120th, at 600 seconds, ends the wait
  // without a toast.
  await vi.advanceTimersByTimeAsync(595_000)
  expect(waiting()).toBe(true)
  await vi.advanceTimersByTimeAsync(5000)
  expect([waiting(), toasts()]).toEqual([false, []])
})

test('another account sees nothing of the first one’s, and waits for nothing', async () => {
  await startPurchase({ action: 'credits', pack: 'price_small' })
  // Begun for the first account and awaited after the second has signed in, so its answer arrives
  // too late to be shown.
  const late = loadBilling()
  useApp.setState({ ai: { ...ANN, email: 'ben@mail.test' } })
  await late
  expect([billingOf('ben@mail.test'), waiting()]).toEqual([null, false])
})
