/*
 * Writes the words of the subscription prompt. A welcome gets a greeting with the Free allowance
 * and any bonus credits. Any other reason gets a text put together from three pieces: what
 * happened, the ways to go on for the user's tier, and the day when the allowance resets. The
 * detail of the refusal is read twice, once to tell a request that was too large from a quota that
 * is used up, and once for its date.
 */
import type { AiQuota } from '../../../bridge/ai-account.ts'
import type { SubscriptionPrompt } from '../../state/ui.ts'
import { fullDate, grouped, resetDay } from './billing-words.ts'
import { AI_MEMBERSHIPS, PLAN_NAMES, type Tier } from './plans.ts'

/**
 * Taken by position, with Pro skipped, so this relies on the list running from Free to Ultra.
 */
const [FREE, , ULTRA] = AI_MEMBERSHIPS

/**
 * Keyed by any string: a feature that is missing here, or the empty default, gets the general
 * heading instead. Paid tiers do not use these.
 */
const FREE_QUOTA_HEADINGS: Readonly<Record<string, string>> = {
  summarize: 'Upgrade to summarize more emails',
  translate: 'Upgrade to translate more emails',
  draft: 'Upgrade to keep writing with AI',
  assistant: 'Upgrade to keep chatting with AI',
  reply: 'Upgrade to keep drafting AI replies',
  edit: 'Upgrade to keep editing with AI',
  explain: 'Upgrade to keep explaining with AI',
  labels: 'Upgrade to discover Smart Labels'
}

const PAID_TITLES = { pro: 'Need more monthly AI allowance?', ultra: 'Add extra AI credits to continue' }

const WAYS_ON: Readonly<Record<Tier, string>> = {
  free: 'Upgrade to Pro or Ultra to continue right away.',
  pro: `Upgrade to Ultra for ${grouped(ULTRA.monthlyTokens)} AI tokens / month or top up with extra AI credits below.`,
  ultra: 'Top up with extra AI credits below to continue right away — credits never expire.'
}

export function promptCopy(
  { reason, feature = '', detail = '' }: SubscriptionPrompt,
  tier: Tier,
  quota: AiQuota | null
) {
  if (reason === 'welcome') {
    return {
      eyebrow: 'Welcome to Pelliwick AI',
      title: 'Choose your Pelliwick plan',
      description: welcomeDescription(quota?.credits ?? 0),
      dismissLabel: 'Continue with Free'
    }
  }
  const date = quotaResetDate(detail, quota)
  // The leading space belongs to the sentence, so that nothing is left over when no date is known.
  const resets = date ? ` Your monthly allowance resets on ${date}.` : ''
  return {
    eyebrow: 'Monthly AI allowance',
    title: tier === 'free' ? (FREE_QUOTA_HEADINGS[feature] ?? 'Upgrade for more monthly AI') : PAID_TITLES[tier],
    description: `${whatHappened(tier, /exceeds your remaining/i.test(detail))} ${WAYS_ON[tier]}${resets}`,
    dismissLabel: 'Not now'
  }
}

/**
 * The Free allowance comes from the membership list, so the text follows a change there. Without
 * credits the bonus is not mentioned at all.
 */
function welcomeDescription(credits: number): string {
  const signedIn = `You’re signed in on the Free plan (${grouped(FREE.monthlyTokens)} AI tokens / month)`
  return credits > 0
    ? `${signedIn} plus ${grouped(credits)} bonus AI tokens to try email summaries and AI features. Upgrade to Pro or Ultra anytime for higher monthly allowances across all your devices.`
    : `${signedIn}. Upgrade to Pro or Ultra for higher monthly AI allowances across all your devices.`
}

/**
 * With something left, the request was larger than the rest; otherwise the whole allowance is
 * gone.
 */
function whatHappened(tier: Tier, someIsLeft: boolean): string {
  if (tier === 'free') {
    return someIsLeft
      ? 'This request needs more AI allowance than is left on your Free plan this month.'
      : 'You’ve reached this month’s Free AI allowance.'
  }
  return `${someIsLeft ? 'This request exceeds your remaining' : 'You’ve reached your'} ${PLAN_NAMES[tier]} monthly AI allowance.`
}

/** The day that the refusal names, which no time zone may shift; else the quota's own. */
function quotaResetDate(detail: string, quota: AiQuota | null): string | null {
  // When nothing matches, the list is empty and all three become 0, which the next line turns
  // down.
  const [year = 0, month = 0, day = 0] = /resets on (\d{4})-(\d\d)-(\d\d)/i.exec(detail)?.slice(1).map(Number) ?? []
  // Built from local parts on purpose: parsed as a date string, 2027-03-01 would be midnight UTC,
  // which is still February 28 in America. A month of 13 fails the test and falls through to the
  // quota.
  if (year > 0 && month >= 1 && month <= 12 && day >= 1 && day <= 31) return fullDate(new Date(year, month - 1, day))
  return quota && quota.resetsAt > 0 ? resetDay(quota) : null
}
