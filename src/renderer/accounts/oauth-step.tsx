/*
 * Runs the step in which a mailbox is connected through the browser. `useBrowserSignIn` holds the
 * state, and the parts below get its result as `signIn`, so they share one address, one error and
 * one waiting flag. Before the sign-in, the step shows what is still to be prepared and a form
 * that starts it; while it waits, a status with a cancel button takes the form's place. Google and
 * Microsoft have separate layouts, because Google's guide has to stay readable while the browser
 * is open.
 */
import type { FormEvent, ReactNode } from 'react'
import type { MailAccount } from '../../shared/mail-account.ts'
import type { OAuthProvider } from '../../shared/providers.ts'
import { ErrorNote } from '../kit/error-note.tsx'
import { Spinner } from '../kit/spinner.tsx'
import { fieldClass, linkButton, pillTinted, primaryButton, quietButton } from '../kit/styles.ts'
import { BRAND } from './add-account-step.ts'
import { GOOGLE_CAP_NOTE, GOOGLE_WARNING_REASON, GoogleWarningGuide } from './google-guides.tsx'
import { ProviderSettings } from './registration-form.tsx'
import { STEP, STEP_SCROLL_AREA, StepHeader } from './step-header.tsx'
import { useBrowserSignIn } from './use-browser-sign-in.ts'

interface OAuthStepProps {
  readonly provider: OAuthProvider
  readonly onBack: () => void
  readonly onConnected: (account: MailAccount) => void
  /**
   * Called from the Google layout alone, since the Outlook one offers no password.
   */
  readonly onUsePassword: () => void
  readonly onBusyChange: (busy: boolean) => void
}

/** Connects a mailbox whose owner signs in in the browser. */
export function OAuthStep({ provider, onBack, onConnected, onUsePassword, onBusyChange }: OAuthStepProps) {
  const signIn = useBrowserSignIn({ provider, onConnected, onBusyChange })
  const { waiting, error, cancel } = signIn
  // Built once for both layouts. Back is disabled while waiting, so the user leaves a running
  // sign-in by cancelling it.
  const header = <StepHeader kind={provider} onBack={onBack} disabled={waiting} />

  // Here the waiting view replaces the whole body, instructions included, whereas the Google
  // layout below keeps its guide on screen in both states.
  if (provider === 'outlook') {
    return (
      <div className="flex min-h-0 flex-col gap-4 overflow-y-auto px-7 pb-7">
        {header}
        {waiting ? (
          <WaitingForBrowser brand={BRAND.outlook} onCancel={() => void cancel()} />
        ) : (
          <>
            <p className="text-ink-secondary">
              Your browser opens Microsoft’s sign-in page. Choose an account there and allow Pelliwick to read and send
              mail.
            </p>
            <Preparation signIn={signIn} provider={provider} />
            <SignInForm signIn={signIn} provider={provider} />
          </>
        )}
      </div>
    )
  }

  // Serves the link shown while waiting and the button shown before. When nothing is running,
  // `cancel` is skipped and the password step opens at once. Otherwise the step changes only if
  // `cancel` resolves to true; on false the user stays here with the sign-in as it is.
  const switchToPassword = async () => {
    if (!waiting || (await cancel())) onUsePassword()
  }
  return (
    <div className={`gap-4 ${STEP}`}>
      {header}
      <div className={`gap-3 ${STEP_SCROLL_AREA}`}>
        <p className="text-ink-secondary">{GOOGLE_WARNING_REASON}</p>
        <GoogleWarningGuide />
        <Preparation signIn={signIn} provider={provider} />
      </div>
      {waiting ? (
        <>
          <div role="status" className="flex items-center gap-3.5 rounded-2xl bg-accent-soft px-4 py-3">
            <Spinner size={22} className="text-accent-ink" />
            <div className="min-w-0 flex-1">
              <p className="font-semibold">Continue in your browser</p>
              <p className="text-ink-secondary text-sm">
                Google’s sign-in is open there. Follow the steps above, then come back here.
              </p>
            </div>
            <button type="button" className={pillTinted} onClick={() => void cancel()}>
              Cancel sign-in
            </button>
          </div>
          <ErrorNote error={error} />
          <p className="text-center text-muted text-sm">
            {GOOGLE_CAP_NOTE}{' '}
            <button type="button" className={linkButton} onClick={() => void switchToPassword()}>
              Use a Google app password instead
            </button>
          </p>
        </>
      ) : (
        <>
          <SignInForm signIn={signIn} provider={provider} />
          <button type="button" className={`${quietButton} self-center`} onClick={() => void switchToPassword()}>
            Use a Google app password instead
          </button>
        </>
      )}
    </div>
  )
}

interface PartProps {
  /**
   * Taken from the hook's return type, so the parts follow when the hook changes.
   */
  readonly signIn: ReturnType<typeof useBrowserSignIn>
  readonly provider: OAuthProvider
}

/** What has to be known or done before the sign-in can start. */
function Preparation({ signIn: { demo, missing, takeSettings }, provider }: PartProps): ReactNode {
  if (demo) {
    return (
      <p className="rounded-2xl bg-fill px-4 py-2.5 text-sm">
        This browser preview uses demo mail. Open the desktop app to connect a real mailbox.
      </p>
    )
  }
  if (!missing) return null
  const brand = BRAND[provider]
  return (
    <>
      <p ref={showReason} className="scroll-mb-20">
        {brand} sign-in needs a one-time setup: paste the client ID of your own {brand} desktop app registration.
      </p>
      <ProviderSettings settings={missing} onSaved={takeSettings} />
    </>
  )
}

/** In a low window it would lie below the guide, and nothing would tell why the button is off. */
function showReason(reason: HTMLElement | null): void {
  // React calls this with the element when it mounts and with null when it goes, hence the `?.`.
  // As a module-level function it keeps its identity, so a new render doesn't call it again and
  // pull the page back while the user scrolls. With `nearest`, a paragraph already in view stays
  // where it is.
  reason?.scrollIntoView({ block: 'nearest' })
}

/**
 * Leaves the page while the sign-in waits, at least in its mounted form. The address is kept in
 * the hook, so it is still there when the form returns after a cancel.
 */
function SignInForm({ signIn: { email, setEmail, canStart, error, start }, provider }: PartProps) {
  const submit = (event: FormEvent) => {
    // Without this the browser would submit the form itself and reload the page. The disabled
    // button also stops Enter while `canStart` is false, so `start` isn't reached from the
    // keyboard either.
    event.preventDefault()
    start()
  }
  return (
    <form noValidate onSubmit={submit} className="flex flex-col gap-3">
      <input
        type="email"
        aria-label="Email address"
        placeholder="Email address (optional)"
        autoComplete="email"
        // biome-ignore lint/a11y/noAutofocus: the button that led here is gone, and Enter goes on from this field.
        autoFocus
        value={email}
        onChange={({ target }) => setEmail(target.value)}
        className={fieldClass}
      />
      <ErrorNote error={error} />
      <button type="submit" disabled={!canStart} className={primaryButton}>
        Continue with {BRAND[provider]}
      </button>
    </form>
  )
}

/**
 * The Outlook layout's waiting view. `role="status"` lets screen readers announce the change
 * without moving the focus.
 */
function WaitingForBrowser({ brand, onCancel }: { readonly brand: string; readonly onCancel: () => void }) {
  return (
    <div role="status" className="flex flex-col items-center gap-3 py-6 text-center">
      <Spinner size={22} className="text-accent-ink" />
      <p className="font-semibold text-base">Continue in your browser</p>
      <p className="max-w-sm text-ink-secondary">
        {brand} sign-in opened in your browser. Choose your account and allow Pelliwick to read and send mail, then come
        back here.
      </p>
      <button type="button" className={pillTinted} onClick={onCancel}>
        Cancel sign-in
      </button>
    </div>
  )
}
