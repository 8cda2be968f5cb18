import type { AiAccount } from '../../bridge/ai-account.ts'
import { isQuotaMessage } from '../../shared/quota-message.ts'
import { useApp } from '../state/app.ts'
import { errorMessage } from '../state/error-message.ts'
import { useUi } from '../state/ui.ts'

/** Whether the failure says that the month's allowance is gone. An own key has limits of its own. */
export function isPelliwickQuotaError(error: unknown, account: AiAccount | null): boolean {
  return account?.signedIn === true && !account.ownKey && isQuotaMessage(textOf(error))
}

export function openQuotaSubscriptionPrompt(feature?: string, detail?: string): void {
  useUi.getState().openSubscriptionPrompt({ reason: 'quota', ...(feature && { feature }), ...(detail && { detail }) })
}

/** Offers a plan when the failure is a used-up allowance. False leaves the failure to the caller. */
export function handleAiQuotaError(error: unknown, feature: string, { background = false } = {}): boolean {
  if (!isPelliwickQuotaError(error, useApp.getState().ai)) return false
  const detail = textOf(error).trim()
  if (!background) {
    openQuotaSubscriptionPrompt(feature, detail)
    return true
  }
  useUi.getState().pushToast({
    message: detail || 'You have reached your monthly AI allowance.',
    tone: 'error',
    action: { label: 'View plans', run: () => openQuotaSubscriptionPrompt(feature, detail) }
  })
  return true
}

function textOf(error: unknown): string {
  return typeof error === 'string' ? error : errorMessage(error, '')
}
