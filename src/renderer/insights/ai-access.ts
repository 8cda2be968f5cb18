import type { AiAccount, AiPlan } from '../../bridge/ai.ts'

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
  return account.signedIn && (account.quota === null || account.quota.used < account.quota.limit)
}

/** Names the way that AI requests take now; it differs as soon as another account, key or model answers. */
export function aiIdentity(account: AiAccount | null): string | null {
  if (account?.ownKey) {
    const { provider, baseUrl, model, keyHint } = account.ownKey
    return JSON.stringify(['key', provider, baseUrl, model, keyHint])
  }
  return account?.signedIn ? JSON.stringify(['account', account.email]) : null
}
