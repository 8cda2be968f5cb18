/*
 * Lays out the settings page for AI, from the plan banner down to the switch for automatic
 * summaries. The account in the app store decides what shows: plans need only the service, while
 * credits and invitations need someone signed in. The section for an own key and the switch are
 * there in either case.
 */
import { SettingsCard, SettingsRow, SettingsSection } from '../../kit/settings-widgets.tsx'
import { Switch } from '../../kit/switch.tsx'
import { useApp } from '../../state/app.ts'
import { saveSetting } from '../../store/preferences.ts'
import { ExtraCredits } from '../billing/extra-credits.tsx'
import { InviteFriends } from '../billing/invite-friends.tsx'
import { MembershipPlans } from '../billing/membership-plans.tsx'
import { useFreshAiAccount } from '../load-ai-account.ts'
import { OwnKeySection } from './own-key-section.tsx'
import { PlanBanner } from './plan-banner.tsx'

/** The settings' Subscription page: where AI runs, and what it may use. */
export function AiSettingsTab() {
  // Puts a fresh account into the store when the page opens, and the sections below follow it
  // without being told.
  useFreshAiAccount()
  const ai = useApp(({ ai }) => ai)
  const hasService = useApp(({ hasAiService }) => hasAiService)
  // The switch has no state of its own and shows the stored preference, so a change made elsewhere
  // shows here too.
  const autoDigest = useApp(({ prefs }) => prefs.autoDigest)
  return (
    <>
      <PlanBanner ai={ai} />
      {hasService && <MembershipPlans account={ai} />}
      {ai?.signedIn && <ExtraCredits account={ai} />}
      {ai?.signedIn && <InviteFriends />}
      <OwnKeySection />
      <SettingsSection title="AI Settings">
        <SettingsCard>
          <SettingsRow
            title="Summarize new mail automatically"
            description={
              ai?.ownKey
                ? 'Each new message is summarized once, labeled, and scanned for schedules, as one request on your own key.'
                : 'Each new message is summarized once, labeled, and scanned for schedules.'
            }
            control={(names) => (
              <Switch
                {...names}
                checked={autoDigest}
                onChange={({ target }) => saveSetting({ autoDigest: target.checked })}
              />
            )}
          />
        </SettingsCard>
      </SettingsSection>
    </>
  )
}
