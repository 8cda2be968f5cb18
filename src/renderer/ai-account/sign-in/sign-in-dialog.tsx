import { lazy, Suspense, useEffect } from 'react'
import { hasAiAccess } from '../../insights/ai-access.ts'
import { useApp } from '../../state/app.ts'
import { useUi } from '../../state/ui.ts'

const SignInSheet = lazy(async () => ({ default: (await import('./sign-in-sheet.tsx')).SignInSheet }))

/** Mounted once. Asks for a sign-in when a feature needs AI, and then lets that feature go on. */
export function AiSignInDialog() {
  const request = useUi(({ aiSignIn }) => aiSignIn)
  const hasAccess = useApp(({ ai }) => hasAiAccess(ai))
  const hasService = useApp(({ hasAiService }) => hasAiService)

  useEffect(() => {
    const { aiSignIn, closeAiSignIn, openSettings } = useUi.getState()
    if (request === null || request !== aiSignIn) return
    if (hasAccess) {
      // Cleared first: the action runs once, and may ask anew.
      closeAiSignIn()
      request.then?.()
    } else if (!hasService) openSettings('subscription')
  }, [request, hasAccess, hasService])

  return <Suspense>{request !== null && !hasAccess && hasService && <SignInSheet />}</Suspense>
}
