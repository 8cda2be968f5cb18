/*
 * Holds the open dialog and decides which step it shows. Each step is a plain value that describe
 * turns into the dialog's title and Step into its content; the steps ask for the next one through
 * callbacks. Every move raises a number that serves as React key and as the name under which a
 * step reports that it is busy. A new account goes to finishAdding, which closes the dialog.
 */
import { lazy, Suspense, useCallback, useState } from 'react'
import type { MailAccount } from '../../shared/mail-account.ts'
import type { RealProvider } from '../../shared/providers.ts'
import { Dialog } from '../kit/dialog.tsx'
import { useUi } from '../state/ui.ts'
import { type AddAccountStep, describe, stepFor } from './add-account-step.ts'
import { finishAdding } from './finish-adding.ts'
import { OAuthStep } from './oauth-step.tsx'
import { PasswordStep } from './password-step.tsx'
import { ProviderList } from './provider-list.tsx'

/** Brings the directory of schools with it. */
const SchoolStep = lazy(async () => ({ default: (await import('./school-step.tsx')).SchoolStep }))

/** The open dialog, from the provider list to the new account. */
export function AddAccount({ requested }: { readonly requested: RealProvider | null }) {
  // Every step gets a number: the request of one that has been left may still be running.
  const [{ step, number }, show] = useState({ step: stepFor(requested ?? 'demo'), number: 0 })
  // Numbers of the steps whose requests are running. With [1, 2], the end of step 1 leaves [2], so
  // the dialog stays busy; a single flag would have been cleared.
  const [busySteps, setBusySteps] = useState<readonly number[]>([])
  const go = (next: AddAccountStep) => show({ step: next, number: number + 1 })
  // Bound to the step's own number, so a step that was left still reports under it. The number is
  // filtered out before it is added, so reporting busy twice doesn't list it twice.
  const reportBusy = useCallback(
    (busy: boolean) => setBusySteps((steps) => [...steps.filter((each) => each !== number), ...(busy ? [number] : [])]),
    [number]
  )

  return (
    <Dialog
      {...describe(step)}
      open
      busy={busySteps.length > 0}
      onOpenChange={() => useUi.getState().setAddAccountOpen(false)}
      className="w-[min(560px,92vw)]"
    >
      <Step
        key={number}
        step={step}
        onGo={go}
        // Another provider's password is asked for in the same step, which keeps what was typed.
        onProviderChange={(provider) => show({ step: { type: 'password', provider }, number })}
        onBusyChange={reportBusy}
      />
    </Dialog>
  )
}

interface StepProps {
  readonly step: AddAccountStep
  /**
   * Moves to another step with a new number, so the step is mounted afresh.
   */
  readonly onGo: (step: AddAccountStep) => void
  /**
   * Keeps the number, and with it the mounted form.
   */
  readonly onProviderChange: (provider: RealProvider) => void
  readonly onBusyChange: (busy: boolean) => void
}

function Step({ step, onGo, onProviderChange, onBusyChange }: StepProps) {
  const common = { onBack: () => onGo({ type: 'choose' }), onBusyChange }
  // finishAdding closes the dialog before it fetches mail and handles failures of that itself, so
  // nothing waits for it here.
  const onAdded = (account: MailAccount) => void finishAdding(account, 'Added')
  switch (step.type) {
    case 'choose':
      return <ProviderList onPick={(kind) => onGo(stepFor(kind))} />
    case 'password':
      return <PasswordStep {...common} provider={step.provider} onProviderChange={onProviderChange} onAdded={onAdded} />
    case 'oauth':
      return (
        <OAuthStep
          {...common}
          provider={step.provider}
          onConnected={(account) => void finishAdding(account, 'Connected')}
          onUsePassword={() => onGo({ type: 'password', provider: step.provider })}
        />
      )
    // The step is loaded on demand. Its own Suspense keeps the dialog's frame in place while that
    // happens.
    case 'school':
      return (
        <Suspense>
          <SchoolStep
            {...common}
            onAdded={onAdded}
            onUseManual={() => onGo({ type: 'password', provider: 'imap' })}
            onUseOAuth={(provider) => onGo({ type: 'oauth', provider })}
          />
        </Suspense>
      )
  }
}
