import type { AiAccount, AiPlan } from '../../bridge/ai-account.ts'
import { useApp } from '../state/app.ts'
import type { SettingsTab } from '../state/settings-tab.ts'

export const AI_PLAN_LABELS: Readonly<Record<AiPlan, string>> = {
  free: 'Free',
  member: 'Pro member',
  pro: 'Pro member',
  ultra: 'Ultra member'
}

/** Whether the user has AI at all, used up or not. */
export function hasAiAccess(account: AiAccount | null): boolean {
  return account !== null && (account.ownKey !== undefined || account.signedIn)
}

/** Whether an AI request may run now. */
export function canUseAi(account: AiAccount | null): boolean {
  if (!account) return false
  if (account.ownKey) return true
  return account.signedIn && (account.quota === null || !isQuotaUsedUp(account.quota))
}

export function isQuotaUsedUp({ used, limit }: { readonly used: number; readonly limit: number }): boolean {
  return used >= limit
}

/** Where the settings open for someone whom an AI feature sends there. Without a service, that is where a key goes. */
export function aiSettingsTab(account: AiAccount | null): SettingsTab {
  return hasAiAccess(account) || !useApp.getState().hasAiService ? 'subscription' : 'accounts'
}

/** What someone without AI is told, and the button beside it. Without a service, nobody is asked to sign in. */
export function wayToAi(signInText: string): { readonly text: string; readonly action: string } {
  return useApp.getState().hasAiService
    ? { text: signInText, action: 'Sign in' }
    : { text: 'This needs AI. Add your own key in Settings → Subscription.', action: 'Add key' }
}

/** The welcome screen greets who has no AI yet, until it was dismissed. */
export function shouldShowOnboarding({
  ready,
  ai,
  dismissed
}: {
  readonly ready: boolean
  readonly ai: AiAccount | null
  readonly dismissed: boolean
}): boolean {
  return ready && ai !== null && !dismissed && !hasAiAccess(ai)
}

/** Names the way that AI requests take now; it differs as soon as another account, key or model answers. */
export function aiIdentity(account: AiAccount | null): string | null {
  if (account?.ownKey) {
    const { provider, baseUrl, model, keyHint } = account.ownKey
    return JSON.stringify(['key', provider, baseUrl, model, keyHint])
  }
  return account?.signedIn ? JSON.stringify(['account', account.email]) : null
}
