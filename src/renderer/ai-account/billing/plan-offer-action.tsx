/*
 * Draws the one button of a plan card and the line of text below it. What the button says and
 * which kind of step it starts come ready in the offer's action; the billing store adds which
 * purchase is being opened (busy) and which one is still awaited (pending). A click leads either
 * to the account settings, for signing in, or through useBuy to a purchase. The store's values
 * then come back to disable the button, swap its label and replace the offer's note.
 */
import { ArrowRight } from 'lucide-react'
import { motion } from 'motion/react'
import type { AiPaidPlan } from '../../../bridge/ai-account.ts'
import { AI_PLAN_LABELS } from '../../insights/ai-access.ts'
import { Spinner } from '../../kit/spinner.tsx'
import { FOCUS_RING } from '../../kit/styles.ts'
import { useUi } from '../../state/ui.ts'
import { type Purchase, useBilling } from './billing-store.ts'
import type { OfferAction } from './plan-offer.ts'
import { TIER_VISUAL } from './plan-parts.tsx'
import { PENDING_NOTES, useBuy } from './purchase.ts'
import type { OfferedPlan } from './use-plan-offers.ts'

/**
 * The loading button of the prompt's card wears these classes too, so that it has the same size as
 * the real one that takes its place.
 */
export const PLAN_BUTTON = `relative flex h-9 w-full items-center justify-center gap-1.5 overflow-hidden whitespace-nowrap rounded-full px-2 font-medium text-[13px] transition-[scale] disabled:opacity-60 motion-safe:enabled:active:scale-97 forced-colors:border ${FOCUS_RING}`

interface PlanOfferActionProps {
  readonly offer: OfferedPlan
  /** Keeps the place of a button that only other cards have. */
  readonly reserve: boolean
  readonly selected: boolean
  readonly onInteract: () => void
}

/** A plan's one button, and what there is to say under it. */
export function PlanOfferAction({
  offer: { plan, action, note },
  reserve,
  selected,
  onInteract
}: PlanOfferActionProps) {
  const busy = useBilling(({ busy }) => busy)
  const pending = useBilling(({ pending }) => pending)
  const buy = useBuy()
  // All hooks stand above this return, so their order is the same for a card with a button and one
  // without. The test of the plan also narrows its type to a paid plan, which the label and the
  // purchase below need.
  if (!action || plan === 'free') return reserve && <div aria-hidden className="min-h-15" />

  const { kind, label, tone } = action
  // While a purchase opens, the buttons of the other cards are disabled as well, but the spinner
  // belongs to the card that it was started from.
  const opening = belongsTo(busy, plan, action)
  const promoted = tone === 'primary' && selected
  const act = () => {
    if (kind === 'sign-in') useUi.getState().openSettings('accounts')
    else buy(kind === 'manage' ? { action: kind } : { action: kind, plan })
  }
  return (
    <div className="flex min-h-15 flex-col gap-1.5">
      <motion.button
        type="button"
        aria-label={kind === 'subscribe' || kind === 'switch' ? `${label}: ${AI_PLAN_LABELS[plan]}` : undefined}
        disabled={busy !== null}
        whileHover={{ scale: busy ? 1 : 1.015 }}
        transition={{ type: 'spring', stiffness: 500, damping: 30 }}
        onClick={(event) => {
          // The prompt's card has a click handler of its own, the same one that it passes as
          // onInteract: without this stop, one click would run it twice.
          event.stopPropagation()
          onInteract()
          act()
        }}
        className={`group/action ${PLAN_BUTTON} ${buttonLook(plan, tone, selected)}`}
      >
        {opening && <Spinner />}
        {opening ? 'Opening Stripe…' : label}
        {promoted && !opening && <ArrowRight aria-hidden size={14} className="shrink-0" />}
        {promoted && (
          <span className="sheen group-hover/action:translate-x-full group-hover/action:duration-700 motion-reduce:hidden" />
        )}
      </motion.button>
      {pending && belongsTo(pending, plan, action) ? (
        <p role="status" className="text-center text-muted text-xs">
          {PENDING_NOTES[pending.action]}
        </p>
      ) : (
        note && <p className="text-center text-muted text-xs">{note}</p>
      )}
    </div>
  )
}

/**
 * Credits belong to no plan's card. A 'manage' purchase names no plan, so the kind of the button
 * decides; the others go by plan: a switch to Ultra matches the Ultra card and leaves the Pro card
 * alone.
 */
function belongsTo(purchase: Purchase | null, plan: AiPaidPlan, { kind }: OfferAction): boolean {
  if (!purchase || purchase.action === 'credits') return false
  return purchase.action === 'manage' ? kind === 'manage' : purchase.plan === plan
}

/**
 * The quiet tone wins over the selection, so a quiet button looks the same on a selected card. A
 * primary one is soft until its card is selected, then solid.
 */
function buttonLook(plan: AiPaidPlan, tone: OfferAction['tone'], selected: boolean): string {
  if (tone === 'quiet') return 'bg-fill-strong'
  if (!selected) return `${TIER_VISUAL[plan].soft} ${TIER_VISUAL[plan].ink}`
  return plan === 'ultra' ? 'bg-linear-to-r from-ultra to-plan-violet text-white' : 'bg-accent text-white'
}
