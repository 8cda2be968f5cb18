/*
 * Mounts the window inside an error boundary whose retry reloads the page, and ties what bootstrap
 * starts to the life of the component.
 */
import { MotionConfig } from 'motion/react'
import { useEffect } from 'react'
import { ErrorBoundary, PaneError } from '../kit/error-boundary.tsx'
import { PageSelectionToolbar } from '../selection/page/page-selection-toolbar.tsx'
import type { Prefs } from '../state/preferences.ts'
import { AppShell } from './app-shell.tsx'
import { bootstrap } from './bootstrap.ts'

export function App({ loadingPrefs }: { readonly loadingPrefs: Promise<Prefs> }) {
  useEffect(() => {
    let gone = false
    let stop: (() => void) | undefined
    // bootstrap may settle after the cleanup has run, when stop was still undefined. The late
    // answer is then called at once, or its listeners would outlive the component.
    void bootstrap(loadingPrefs).then((ended) => {
      if (gone) ended()
      else stop = ended
    })
    return () => {
      gone = true
      stop?.()
    }
  }, [loadingPrefs])

  return (
    <MotionConfig reducedMotion="user">
      <ErrorBoundary
        fallback={() => (
          <PaneError
            message="Pelliwick ran into a problem."
            retryLabel="Reload"
            onRetry={() => window.location.reload()}
          />
        )}
      >
        <AppShell />
        <PageSelectionToolbar />
      </ErrorBoundary>
    </MotionConfig>
  )
}
