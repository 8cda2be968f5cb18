import type { AiAccount } from '../../../bridge/ai-account.ts'
import { useApp } from '../../state/app.ts'
import { useUi } from '../../state/ui.ts'
import { catchUpOnSummaries } from '../load-ai-account.ts'
import { useAccountFlow } from './account-flow.ts'
import { setMailboxPromptOff } from './mailbox-prompt-switch.ts'

/** Where every sign-in ends. An action that waits for it is run by the sign-in dialog, which sees the account. */
export function finishSignIn(account: AiAccount, message?: string): void {
  const { aiSignIn, dismissOnboarding, pushToast, openSubscriptionPrompt } = useUi.getState()
  const actionWaits = aiSignIn?.then !== undefined
  useAccountFlow.getState().clear()
  useApp.getState().setAi(account)
  if (!account.signedIn) return

  setMailboxPromptOff(false)
  dismissOnboarding()
  pushToast({ message: message ?? `Signed in as ${account.email}` })
  catchUpOnSummaries()
  // What the user asked for follows the sign-in, not an offer.
  if (!actionWaits && !account.ownKey && account.plan === 'free') openSubscriptionPrompt({ reason: 'welcome' })
}
