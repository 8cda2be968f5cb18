/*
 * Lays out the plan cards, the promo code field and the comparison table, and keeps them in step.
 * The selected and hovered plans live here, so pointing at a card lights up its table column and
 * the other way round. Offers come from usePlanOffers; choosing a plan here only changes what is
 * highlighted.
 */
import { useEffect, useRef, useState } from 'react'
import type { AiAccount } from '../../../bridge/ai-account.ts'
import { SettingsSection } from '../../kit/settings-widgets.tsx'
import { membershipNote } from './billing-words.ts'
import { PlanCard } from './plan-card.tsx'
import { PlanComparison } from './plan-comparison.tsx'
import type { Tier } from './plans.ts'
import { PromoCodeField } from './promo-code-field.tsx'
import { canSubscribe, usePlanOffers } from './use-plan-offers.ts'

export function MembershipPlans({ account }: { readonly account: AiAccount | null }) {
  const { current, billing, plans } = usePlanOffers(account)
  const [selected, setSelected] = useState<Tier>(current ?? 'pro')
  const [hovered, setHovered] = useState<Tier | null>(null)
  const cards = useRef<Partial<Record<Tier, HTMLElement | null>>>({})
  // The initial state counts only on the first render, so this makes the selection follow when the
  // current plan becomes known or changes. It replaces whatever the user had selected by then.
  useEffect(() => setSelected(current ?? 'pro'), [current])

  // Leaving clears the highlight only if it still belongs to that plan, so a late leave can't put
  // out the plan entered since.
  const hover = (plan: Tier, active: boolean) => setHovered((was) => (active ? plan : was === plan ? null : was))
  const stepTo = (index: number) => {
    // Steps wrap round at both ends. With three plans, 3 % 3 gives the first, and -1 % 3 stays -1,
    // which at() reads as the last. An empty list yields undefined and nothing happens.
    const plan = plans.at(index % plans.length)?.plan
    if (!plan) return
    setSelected(plan)
    cards.current[plan]?.focus()
  }

  return (
    <SettingsSection
      title="Membership plans"
      description="Every plan includes all of Pelliwick. Paid plans raise the monthly AI allowance that all your devices share."
      note={billing && membershipNote(billing)}
    >
      <div className="@container flex flex-col gap-3 pt-1">
        <div className="grid @min-[550px]:grid-cols-3 gap-2.5">
          {plans.map((offer, index) => (
            <PlanCard
              key={offer.plan}
              ref={(card) => {
                cards.current[offer.plan] = card
              }}
              index={index}
              offer={offer}
              reserve={plans.some(({ action }) => action)}
              isCurrent={offer.plan === current}
              isSelected={offer.plan === selected}
              isHovered={offer.plan === hovered}
              onSelect={() => setSelected(offer.plan)}
              onHover={(active) => hover(offer.plan, active)}
              onStep={(direction) => stepTo(index + direction)}
            />
          ))}
        </div>
        {current !== null && <PromoCodeField canSubscribe={canSubscribe(plans)} />}
        <PlanComparison selected={selected} hovered={hovered} onSelect={setSelected} onHover={hover} />
      </div>
    </SettingsSection>
  )
}
