/*
 * Holds the look that the plan cards share: colours for each tier, motion settings, and small
 * parts for status, price and allowance. The parts keep no state of their own and draw what
 * planOffer and planPrice have worked out. Colours are looked up by tier in TIER_VISUAL, so a new
 * tier needs an entry there before the parts can show it.
 */
import { Check } from 'lucide-react'
import { motion, type Transition, useReducedMotion } from 'motion/react'
import { SparkleIcon } from '../../kit/icons.tsx'
import type { PlanOffer, PlanPrice } from './plan-offer.ts'
import type { Tier } from './plans.ts'

// What the plans look like, in the settings and in the prompt alike.

export const BANNER_GROUND = 'bg-linear-to-br from-accent-soft to-ultra-soft'

export const SELECTION_SPRING: Transition = { type: 'spring', stiffness: 400, damping: 34, mass: 0.85 }
/**
 * The four numbers are the control points of a cubic Bézier curve: a quick start that slows down
 * towards the end. `as const` keeps them a tuple of four, not a list of any length.
 */
export const ENTRANCE_EASE = [0.22, 1, 0.36, 1] as const

/**
 * Free and Pro share these colours and differ in their bars alone.
 */
const ACCENT = { ring: 'border-accent', solid: 'bg-accent', soft: 'bg-accent-soft', ink: 'text-accent-ink' }

/**
 * The class names are written out whole, since Tailwind finds only those that appear in full in
 * the source. The bar widths are fixed steps, not computed from monthlyTokens, so a changed
 * allowance does not move them. `satisfies` makes the compiler ask for every tier.
 */
export const TIER_VISUAL = {
  free: { ...ACCENT, bar: 'bg-accent', barWidth: '18%' },
  pro: { ...ACCENT, bar: 'bg-linear-to-r from-plan-sky to-accent', barWidth: '54%' },
  ultra: {
    ring: 'border-ultra',
    solid: 'bg-ultra',
    soft: 'bg-ultra-soft',
    ink: 'text-ultra-ink',
    bar: 'bg-linear-to-r from-accent via-ultra to-plan-violet',
    barWidth: '100%'
  }
} as const satisfies Record<Tier, object>

/** Where the system asks for a quiet screen, even fades go: each change shows at once. */
export function useTransitions(): (transition: Transition) => Transition {
  // The hook is called once and gives back a plain function, which may then be used for several
  // transitions, even inside conditions or loops.
  const reduced = useReducedMotion()
  return (transition) => (reduced ? { duration: 0 } : transition)
}

export function Eyebrow({ children }: { readonly children: string }) {
  return (
    <p className="flex items-center gap-1.5 font-semibold text-[13px] text-accent-ink">
      <SparkleIcon size={16} />
      {children}
    </p>
  )
}

interface PlanStatusPillProps {
  readonly status: PlanOffer['pill']
  readonly emphasized: boolean
}

/** Keeps its place without a status, so that the headings of the cards line up. */
export function PlanStatusPill({ status, emphasized }: PlanStatusPillProps) {
  // Without a status the pill still contains the word 'Available', made invisible: it takes up its
  // usual height but is neither seen nor read out.
  const current = status === 'Current plan'
  const look = current ? 'border-transparent bg-accent-soft text-accent-ink' : 'border-line text-muted'
  return (
    <motion.span
      animate={{ scale: current && emphasized ? 1.03 : 1 }}
      transition={{ type: 'spring', stiffness: 450, damping: 28 }}
      className={`inline-flex shrink-0 items-center gap-1 rounded-full border px-2 py-px font-medium text-[11px] ${look} ${status ? '' : 'invisible'}`}
    >
      {current && <Check aria-hidden size={11} strokeWidth={3} />}
      {status ?? 'Available'}
    </motion.span>
  )
}

/**
 * Screen readers often pass over a strikethrough, so hidden words say what the second price is.
 * The comma sets them apart from the price before.
 */
export function RegularPrice({ children }: { readonly children: string }) {
  return (
    <>
      <span className="sr-only">, regular price</span>
      <s className="font-normal text-muted text-sm">{children}</s>
    </>
  )
}

/** With a `chip` in these colours, a discount is named beside the price, too. */
export function PriceLine({
  price,
  deal,
  chip
}: Pick<PlanPrice, 'price'> & { readonly deal: PlanPrice['deal']; readonly chip?: string }) {
  // The chip needs both a deal and colours for it; the note under the price needs only the deal.
  return (
    <div>
      <p className="flex flex-wrap items-baseline gap-x-2">
        <span className="text-muted text-sm">
          <span className="font-bold text-2xl text-ink tracking-tight">{price}</span> / month
        </span>
        {deal && <RegularPrice>{deal.regular}</RegularPrice>}
        {deal && chip && (
          <span className={`rounded-full px-2 font-semibold text-[11px] ${chip}`}>{deal.percentOff}% off</span>
        )}
      </p>
      {deal && <p className="mt-0.5 text-muted text-xs">{deal.note}</p>}
    </div>
  )
}

/** How much a plan holds beside the others. */
export function AllowanceBar({ plan, strength = 1 }: { readonly plan: Tier; readonly strength?: number }) {
  // The width is a share of the grey track, so the bars of several cards can be compared only
  // while their tracks are equally wide. Each bar grows from 0 when it first appears.
  const { bar, barWidth } = TIER_VISUAL[plan]
  const transition = useTransitions()
  return (
    <div className="mt-2 h-1.5 overflow-hidden rounded-full bg-fill-strong">
      <motion.div
        initial={{ width: 0 }}
        animate={{ width: barWidth, opacity: strength }}
        transition={transition({ duration: 0.48, ease: ENTRANCE_EASE })}
        className={`h-full rounded-full ${bar}`}
      />
    </div>
  )
}
