/*
 * Shows the user's invite code with what it gives friends, how often it was used, and a button to
 * copy it.
 */
import { CopyCodeButton } from '../../kit/copy-code-button.tsx'
import { SettingsCard, SettingsSection } from '../../kit/settings-widgets.tsx'
import { toastError } from '../../state/toast-error.ts'
import { useCurrentBilling } from './billing-store.ts'
import { inviteOffer, usesLine } from './billing-words.ts'

export function InviteFriends() {
  const billing = useCurrentBilling()
  // Billing that is unread, a service that is unavailable and an account without a referral all
  // end up falsy here, and the section is left out. The check on available also comes first
  // because only then may referral be read.
  const referral = billing?.available && billing.referral
  if (!referral) return null
  return (
    <SettingsSection
      title="Invite friends"
      description={`Share your code: friends who use it get ${inviteOffer(referral)}.`}
    >
      <SettingsCard className="flex items-center gap-4 py-3">
        <div className="min-w-0 flex-1">
          <p className="text-muted text-sm">Your invite code</p>
          <p className="select-all font-mono font-semibold text-lg tracking-[0.18em]">{referral.code}</p>
          <p className="text-muted text-sm">{usesLine(referral.uses)}</p>
        </div>
        <CopyCodeButton code={referral.code} label="Copy" onError={toastError} />
      </SettingsCard>
    </SettingsSection>
  )
}
