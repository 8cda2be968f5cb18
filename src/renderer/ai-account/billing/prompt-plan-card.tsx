/*
 * Draws the card of one paid plan in the prompt: name, status, price, allowance, highlights and
 * button. Price, status and button come from the offer, while the tagline and the highlights are
 * fixed texts kept here. The card does not know which one is selected; it is told so, and reports
 * a click through onSelect, whether the click was on the card or on its button.
 */
import { Check } from 'lucide-react'
import { motion } from 'motion/react'
import { AI_PLAN_LABELS } from '../../insights/ai-access.ts'
import { Spinner } from '../../kit/spinner.tsx'
import { grouped } from './billing-words.ts'
import { PLAN_BUTTON, PlanOfferAction } from './plan-offer-action.tsx'
import { AllowanceBar, PlanStatusPill, PriceLine, TIER_VISUAL } from './plan-parts.tsx'
import type { OfferedPlan } from './use-plan-offers.ts'

/**
 * These figures are plain text and are not derived from the allowance. They do follow it: Ultra
 * has 2.5 times the tokens of Pro, 5,000,000 to 2,000,000, and likewise 750 emails to 300 and 150
 * questions to 60. A change to monthlyTokens has to be carried over by hand.
 */
const PLAN_HIGHLIGHTS = {
  pro: {
    tagline: 'For everyday personal inbox, study, and light work',
    items: [
      '~300 emails summarized & organized / mo',
      '~60 AI assistant questions / mo',
      '~60 AI replies or drafts / mo'
    ]
  },
  ultra: {
    tagline: 'For heavy inboxes, frequent questions, and drafting',
    items: [
      '~750 emails summarized & organized / mo',
      '~150 AI assistant questions / mo',
      '~150 AI replies or drafts / mo'
    ]
  }
}

interface PromptPlanCardProps {
  readonly offer: OfferedPlan
  /**
   * While true, a disabled button stands in for the real one, in a box of the same minimum height,
   * so that the card hardly moves when the offer arrives.
   */
  readonly loading: boolean
  /**
   * Colours the border, emphasizes the pill of a current plan, and makes a primary button solid.
   */
  readonly selected: boolean
  readonly onSelect: () => void
}

export function PromptPlanCard({ offer, loading, selected, onSelect }: PromptPlanCardProps) {
  const { plan } = offer
  // Free has no card in the prompt. The return also narrows the plan to the paid ones, the only
  // keys that PLAN_HIGHLIGHTS has.
  if (plan === 'free') return null
  const { tagline, items } = PLAN_HIGHLIGHTS[plan]
  const visual = TIER_VISUAL[plan]
  return (
    <motion.article
      aria-label={AI_PLAN_LABELS[plan]}
      // The keyboard selects a card with its button; a tap gesture would make the card a stop of its own.
      tabIndex={-1}
      whileTap={{ scale: 0.99 }}
      onClick={onSelect}
      className={`relative flex flex-col gap-3 rounded-2xl border-2 bg-surface px-4 pt-4 pb-1 outline-hidden transition-colors ${selected ? visual.ring : 'border-fill-strong'}`}
    >
      <div>
        <div className="flex items-center justify-between gap-2">
          <h3 className="font-semibold text-base">{AI_PLAN_LABELS[plan]}</h3>
          <PlanStatusPill status={offer.pill} emphasized={selected} />
        </div>
        <p className="text-muted text-xs">{tagline}</p>
      </div>
      <PriceLine price={offer.price} deal={offer.deal} />
      <div>
        <p className="font-medium text-[13px]">{grouped(offer.monthlyTokens)} AI tokens / month</p>
        <AllowanceBar plan={plan} />
      </div>
      <ul className="flex flex-col gap-1 text-[13px] text-ink-secondary">
        {items.map((item) => (
          <li key={item} className="flex items-center gap-2">
            <Check aria-hidden size={14} className={`shrink-0 ${visual.ink}`} />
            {item}
          </li>
        ))}
      </ul>
      {loading ? (
        <div className="min-h-15">
          <button type="button" disabled className={`${PLAN_BUTTON} bg-fill-strong`}>
            <Spinner />
            Loading…
          </button>
        </div>
      ) : (
        <PlanOfferAction offer={offer} reserve selected={selected} onInteract={onSelect} />
      )}
    </motion.article>
  )
}
