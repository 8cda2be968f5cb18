/*
 * Draws a banner that names what AI runs on, with the buttons that fit that state. The wording
 * comes from one function that ranks the account's states, an own key first. The quota line and
 * the Refresh button are for a signed-in account without an own key; a refresh goes through the
 * billing store, and its failure ends in a toast.
 */
import type { AiAccount, AiQuota } from '../../../bridge/ai-account.ts'
import { aiProviderName } from '../../../shared/own-key.ts'
import { AI_PLAN_LABELS, hasAiAccess, isQuotaUsedUp } from '../../insights/ai-access.ts'
import { pillPrimary } from '../../kit/styles.ts'
import { useApp } from '../../state/app.ts'
import { toastError } from '../../state/toast-error.ts'
import { useUi } from '../../state/ui.ts'
import { useRequest } from '../../state/use-request.ts'
import { refreshBilling, useCredits } from '../billing/billing-store.ts'
import { resetDay } from '../billing/billing-words.ts'
import { BANNER_GROUND, Eyebrow } from '../billing/plan-parts.tsx'
import { LinkButton } from '../sign-in/form-controls.tsx'

/** Says what AI runs on. */
export function PlanBanner({ ai }: { readonly ai: AiAccount | null }) {
  const hasService = useApp(({ hasAiService }) => hasAiService)
  const { source, title, detail } = bannerCopy(ai, hasService)
  const { busy, run } = useRequest()
  // An own key outranks the sign-in here just as in bannerCopy, so quota and Refresh never stand
  // beside the name of a key's provider.
  const member = ai?.signedIn && !ai.ownKey ? ai : null
  return (
    <div className={`flex items-center gap-4 rounded-2xl px-5 py-4 ${BANNER_GROUND}`}>
      <div className="min-w-0 flex-1">
        <Eyebrow>{source}</Eyebrow>
        <p className="truncate font-bold text-[22px]">{title}</p>
        <p className="truncate text-ink-secondary">{detail}</p>
        {member && <MembershipStatus quota={member.quota} />}
      </div>
      {member && (
        <LinkButton disabled={busy} onClick={() => void run(() => refreshBilling().catch(toastError))}>
          Refresh
        </LinkButton>
      )}
      {!hasAiAccess(ai) && hasService && (
        <button type="button" className={pillPrimary} onClick={() => useUi.getState().openSettings('accounts')}>
          Sign in
        </button>
      )}
    </div>
  )
}

function bannerCopy(ai: AiAccount | null, hasService: boolean) {
  // Tested before signedIn: an account that has both shows the provider and its model, not the
  // plan.
  if (ai?.ownKey) {
    return {
      source: 'Your own key',
      title: aiProviderName(ai.ownKey),
      detail: `AI runs on ${ai.ownKey.model}, billed by the provider.`
    }
  }
  const source = 'Pelliwick AI'
  if (ai?.signedIn) return { source, title: AI_PLAN_LABELS[ai.plan], detail: `Signed in as ${ai.email}` }
  // A null account gets this far too, so the copy for signed-out users also covers the time before
  // an account is there.
  if (!hasService)
    return { source, title: 'AI is off', detail: 'Add your own key to summarize, translate and write email.' }
  return { source, title: 'Not signed in', detail: 'Sign in to summarize, translate and write email with AI.' }
}

function MembershipStatus({ quota }: { readonly quota: AiQuota | null }) {
  // The hook has to run before the early return below, since React needs the same hooks at each
  // render. Missing credits and an empty pack list both give no mention of extra credits.
  const orCredits = useCredits()?.packs.length ? ', or right away with extra credits below' : ''
  // Only a known quota with something left hides the line. Null goes on to the text about the
  // failed refresh.
  if (quota && !isQuotaUsedUp(quota)) return null
  return (
    <p role="status" className="mt-2 font-medium text-sm">
      {quota
        ? `Your monthly AI allowance has been reached. Available again ${resetDay(quota)}${orCredits}. Basic email remains available.`
        : 'Could not refresh your membership status. Try again when the service is available.'}
    </p>
  )
}
