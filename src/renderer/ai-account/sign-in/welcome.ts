import { useEffect } from 'react'
import { hasAiAccess, shouldShowOnboarding } from '../../insights/ai-access.ts'
import { useApp } from '../../state/app.ts'
import { useUi } from '../../state/ui.ts'

/** The welcome screen comes first or not at all: while that is undecided, the window shows nothing. */
type Welcome = 'undecided' | 'shown' | 'over'

export function useWelcome(): Welcome {
  const dismissed = useUi(({ onboardingDismissed }) => onboardingDismissed)
  const hasAccess = useApp(({ ai }) => hasAiAccess(ai))
  const welcome = useApp((app) => welcomeOf(app, dismissed))
  useEffect(() => {
    // Who has had AI once is never greeted, not even after signing out.
    if (hasAccess && !dismissed) useUi.getState().dismissOnboarding()
  }, [hasAccess, dismissed])
  return welcome
}

export function isWelcomeShown(): boolean {
  return welcomeOf(useApp.getState(), useUi.getState().onboardingDismissed) === 'shown'
}

function welcomeOf(
  { ready, ai, aiAsked, hasAiService }: ReturnType<typeof useApp.getState>,
  dismissed: boolean
): Welcome {
  if (dismissed || !hasAiService) return 'over'
  if (!ready || !aiAsked) return 'undecided'
  return shouldShowOnboarding({ ready, ai, dismissed }) ? 'shown' : 'over'
}
