import { lazy, Suspense, useEffect } from 'react'
import { useApp } from '../../state/app.ts'
import { useUi } from '../../state/ui.ts'

const Sheet = lazy(async () => ({ default: (await import('./subscription-prompt-sheet.tsx')).SubscriptionPromptSheet }))

/** Mounted once. Offers more to who has just come, or has used up what they had. */
export function SubscriptionPromptDialog() {
  const prompt = useUi(({ subscriptionPrompt }) => subscriptionPrompt)
  const account = useApp(({ ai }) => (ai?.signedIn && !ai.ownKey ? ai : null))
  useEffect(() => {
    // It must not wait for a later sign-in.
    if (prompt && !account) useUi.getState().closeSubscriptionPrompt()
  }, [prompt, account])
  return <Suspense>{prompt && account && <Sheet key={account.email} prompt={prompt} account={account} />}</Suspense>
}
