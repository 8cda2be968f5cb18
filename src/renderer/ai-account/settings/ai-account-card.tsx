/*
 * Shows the AI account in the settings, with its plan, a way to set or change the password, and a
 * way to sign out; with no one signed in, the sign-in card takes its place. What is drawn follows
 * the account in the app store, so signing out only has to store the account that the bridge
 * returns. The password form opens inside the card.
 */
import type { SignedInAccount } from '../../../bridge/ai-account.ts'
import { AI_PLAN_LABELS } from '../../insights/ai-access.ts'
import { Avatar } from '../../kit/avatar.tsx'
import { Badge } from '../../kit/badge.tsx'
import { SettingsCard } from '../../kit/settings-widgets.tsx'
import { pillTinted } from '../../kit/styles.ts'
import { useApp } from '../../state/app.ts'
import { getBridge } from '../../state/bridge.ts'
import { toastError } from '../../state/toast-error.ts'
import { useUi } from '../../state/ui.ts'
import { useRequest } from '../../state/use-request.ts'
import { useFreshAiAccount } from '../load-ai-account.ts'
import { setMailboxPromptOff } from '../sign-in/mailbox-prompt-switch.ts'
import { SignedOutCard } from '../sign-in/signed-out-card.tsx'
import { useInlineForm } from '../use-inline-form.ts'
import { ChangePasswordForm, SetPasswordByCodeForm, SetPasswordForm } from './password-forms.tsx'

/**
 * The stored account is drawn first, and the fresh one replaces it when it arrives.
 */
export function AiAccountCard() {
  useFreshAiAccount()
  const account = useApp(({ ai }) => ai)
  return (
    <SettingsCard>
      {account?.signedIn ? <SignedInCard account={account} /> : <SignedOutCard layout="card" />}
    </SettingsCard>
  )
}

/**
 * Two facts choose among the three password forms. With hasPassword true or left out, the form
 * asks for the current password. With false, a Google account confirms through Google, and any
 * other account by a mailed code.
 */
function SignedInCard({ account }: { readonly account: SignedInAccount }) {
  const { email, plan, google, ownKey } = account
  const { busy, run } = useRequest()
  const form = useInlineForm()
  // A service that doesn't say is taken to have one.
  const passwordless = account.hasPassword === false

  return (
    <>
      <div className="flex flex-wrap items-center gap-3 py-4">
        <Avatar address={{ email }} size={40} />
        <div className="min-w-0 flex-1 basis-72">
          <p className="flex flex-wrap items-center gap-x-2">
            <span title={email} className="select-text truncate font-semibold">
              {email}
            </span>
            <Badge tone="accent">{AI_PLAN_LABELS[plan]}</Badge>
          </p>
          <p className="text-muted text-sm">
            {google ? 'Signed in to Pelliwick AI with Google' : 'Signed in to Pelliwick AI'}
            {ownKey && ' · AI runs on your own key'}
          </p>
        </div>
        <div className="flex flex-wrap gap-2">
          {!form.isOpen && (
            <button {...form.opener} type="button" disabled={busy} className={pillTinted}>
              {passwordless ? 'Set a password' : 'Change password'}
            </button>
          )}
          <button type="button" disabled={busy} className={pillTinted} onClick={() => void run(signOut)}>
            Sign out
          </button>
        </div>
      </div>
      {form.isOpen && !passwordless && <ChangePasswordForm onDone={form.close} />}
      {form.isOpen && passwordless && google && <SetPasswordForm onDone={form.close} />}
      {form.isOpen && passwordless && !google && <SetPasswordByCodeForm email={email} onDone={form.close} />}
    </>
  )
}

/**
 * Handles its own failure, so the `run` that calls it sees it end normally either way and only
 * supplies the busy state.
 */
async function signOut(): Promise<void> {
  // Who has just left isn't asked to come in again.
  setMailboxPromptOff(true)
  // Done before the request, so that it already holds when the store reports the account as gone.
  // It stays done if the request fails.
  useUi.getState().dismissOnboarding()
  try {
    // When the call fails, setAi isn't reached and the card goes on showing the account.
    useApp.getState().setAi(await getBridge().ai.signOut())
  } catch (error) {
    toastError(error)
  }
}
