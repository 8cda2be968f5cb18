/*
 * Renders the open dialog that offers a signed-in account larger plans, extra credits or a promo
 * code. The rank of the account's plan decides which plans are left to offer, and the prompt's
 * reason decides whether credits are sold beside them. While the dialog is mounted, a small hook
 * compares rank and balance with the first ones seen and closes the prompt when either has gone
 * up. That runs through the same store action as the dismiss button, so the dialog keeps no open
 * state of its own.
 */
import { useEffect, useRef, useState } from 'react'
import type { SignedInAccount } from '../../../bridge/ai-account.ts'
import { DialogClose, DialogDescription, DialogRoot, DialogSheet, DialogTitle } from '../../kit/dialog.tsx'
import { linkButton, secondaryButton } from '../../kit/styles.ts'
import { type SubscriptionPrompt, useUi } from '../../state/ui.ts'
import { useFreshAiAccount } from '../load-ai-account.ts'
import { useCredits } from './billing-store.ts'
import { membershipNote } from './billing-words.ts'
import { ExtraCredits } from './extra-credits.tsx'
import { BANNER_GROUND, Eyebrow } from './plan-parts.tsx'
import { membershipTier, TIER_RANK, type Tier } from './plans.ts'
import { PromoCodeField } from './promo-code-field.tsx'
import { promptCopy } from './prompt-copy.ts'
import { PromptPlanCard } from './prompt-plan-card.tsx'
import { canSubscribe, usePlanOffers } from './use-plan-offers.ts'

interface SubscriptionPromptSheetProps {
  readonly prompt: SubscriptionPrompt
  readonly account: SignedInAccount
}

export function SubscriptionPromptSheet({ prompt, account }: SubscriptionPromptSheetProps) {
  const { closeSubscriptionPrompt, openSettings } = useUi.getState()
  const tier = membershipTier(account.plan)
  const { billing, billingLoaded, plans } = usePlanOffers(account)
  const credits = useCredits()
  // The tier sets only the starting choice: 'pro' starts at 'ultra', and every other tier at
  // 'pro'. A tier that changes later doesn't move it, since useState reads its argument on the
  // first render alone.
  const [selected, setSelected] = useState<Tier>(tier === 'pro' ? 'ultra' : 'pro')
  // Only a prompt about quota reads the account again on opening; for other reasons the stored
  // account is shown as it is.
  useFreshAiAccount(prompt.reason === 'quota')
  // The balance is held back until billing has loaded for this email. Otherwise an older balance
  // still in the store could become the starting point, and its mere refresh would look like a
  // purchase and close the dialog.
  useCloseOnceBought(TIER_RANK[tier], billingLoaded ? credits?.balance : undefined)

  const { eyebrow, title, description, dismissLabel } = promptCopy(prompt, tier, account.quota)
  // Strictly higher ranks only, so neither the present plan nor a smaller one is offered. At the
  // highest rank the list is empty and the plan grid is left out.
  const larger = plans.filter(({ plan }) => TIER_RANK[plan] > TIER_RANK[tier])
  const showsPlans = larger.length > 0
  const showsCredits = prompt.reason === 'quota' && credits !== null && credits.packs.length > 0

  // The promo field appears at most once: below the plans if there are any, else below the
  // credits. With neither to offer, the membership note stands alone in a box, once billing is
  // known.
  return (
    <DialogRoot open onOpenChange={closeSubscriptionPrompt}>
      <DialogSheet className="max-h-[92vh] w-[min(820px,94vw)]">
        <header className={`flex items-start gap-4 px-7 pt-6 pb-5 ${BANNER_GROUND}`}>
          <div className="min-w-0 flex-1">
            <Eyebrow>{eyebrow}</Eyebrow>
            <DialogTitle className="font-bold text-[22px]">{title}</DialogTitle>
            <DialogDescription className="mt-1 text-ink-secondary">{description}</DialogDescription>
          </div>
          <DialogClose />
        </header>
        <div className="@container relative flex min-h-0 flex-col gap-4 overflow-y-auto px-7 py-5">
          {showsPlans && (
            <>
              <div className="grid @lg:auto-cols-fr @lg:grid-flow-col gap-3">
                {larger.map((offer) => (
                  <PromptPlanCard
                    key={offer.plan}
                    offer={offer}
                    loading={billing === null && !billingLoaded}
                    selected={offer.plan === selected}
                    onSelect={() => setSelected(offer.plan)}
                  />
                ))}
              </div>
              <PromoCodeField canSubscribe={canSubscribe(larger)} />
              <p className="text-muted text-xs">
                Typical monthly capacity is estimated for standard emails and brief questions, shared across all your
                devices — not separate hard limits. Basic email never uses AI allowance.
              </p>
            </>
          )}
          {showsCredits && <ExtraCredits account={account} />}
          {!showsPlans && showsCredits && <PromoCodeField canSubscribe={false} />}
          {!showsPlans && !showsCredits && billing && (
            <p className="rounded-2xl bg-fill px-4 py-3 text-muted">{membershipNote(billing)}</p>
          )}
          {showsPlans && billing && <p className="text-muted text-xs">{membershipNote(billing)}</p>}
        </div>
        {/* The way out keeps clear of the corner where the sign-in's toast shows. */}
        <footer className="flex items-center gap-6 border-line border-t-[0.5px] px-7 py-3.5">
          <button type="button" className={linkButton} onClick={() => openSettings('subscription')}>
            Compare all plans & own API key
          </button>
          <button type="button" className={secondaryButton} onClick={closeSubscriptionPrompt}>
            {dismissLabel}
          </button>
        </footer>
      </DialogSheet>
    </DialogRoot>
  )
}

/** The prompt has done its work when the plan or the balance is above the one first seen. */
function useCloseOnceBought(rank: number, balance: number | undefined): void {
  // Both refs keep what the first render saw, as useRef ignores its argument afterwards. A plan
  // that goes down therefore never closes the prompt.
  const firstRank = useRef(rank)
  const firstBalance = useRef(balance)
  useEffect(() => {
    // Sets the starting balance once, when the first number arrives. For undefined, then 50, then
    // 80, the start becomes 50 and 50 > 50 leaves the prompt open; 80 > 50 closes it.
    firstBalance.current ??= balance
    const boughtCredits = balance !== undefined && balance > (firstBalance.current ?? balance)
    if (rank > firstRank.current || boughtCredits) useUi.getState().closeSubscriptionPrompt()
  }, [rank, balance])
}
