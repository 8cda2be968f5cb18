/*
 * Draws one plan as a card that can be selected by click or keyboard, and animates it according to
 * its state. The parent owns selection and hover and passes them in; the card reports back through
 * onSelect, onHover and onStep, and keeps only the passing click ripple and a count of selections
 * for itself. Price, pill and button come from the offer. Where the user prefers reduced motion,
 * the ripple, sheen and spotlight are left out.
 */
import { motion, useReducedMotion } from 'motion/react'
import { type KeyboardEvent, type MouseEvent, type PointerEvent, type Ref, useState } from 'react'
import { AI_PLAN_LABELS } from '../../insights/ai-access.ts'
import { SparkleIcon } from '../../kit/icons.tsx'
import { grouped } from './billing-words.ts'
import { PlanOfferAction } from './plan-offer-action.tsx'
import {
  AllowanceBar,
  ENTRANCE_EASE,
  PlanStatusPill,
  PriceLine,
  SELECTION_SPRING,
  TIER_VISUAL,
  useTransitions
} from './plan-parts.tsx'
import type { OfferedPlan } from './use-plan-offers.ts'

/**
 * Lift is a vertical shift in pixels, negative being upwards; glow is the opacity of the coloured
 * backdrop; bar is the strength handed to AllowanceBar.
 */
const EMPHASIS = {
  selected: { lift: -3, glow: 1, bar: 1 },
  hovered: { lift: -2, glow: 0.55, bar: 0.78 },
  resting: { lift: 0, glow: 0, bar: 0.42 }
}

interface PlanCardProps {
  /**
   * Must reach the focusable article, since the parent moves focus here when the arrow keys step
   * to this card.
   */
  readonly ref: Ref<HTMLElement>
  /**
   * Staggers the entrance: each card starts 0.055 seconds after the one before, so index 2 waits
   * 0.11 seconds.
   */
  readonly index: number
  readonly offer: OfferedPlan
  /**
   * The same for all cards: true as soon as any of the offered plans has an action. It is passed
   * on to PlanOfferAction.
   */
  readonly reserve: boolean
  readonly isCurrent: boolean
  readonly isSelected: boolean
  readonly isHovered: boolean
  readonly onSelect: () => void
  readonly onHover: (active: boolean) => void
  /**
   * 1 goes to the next card and -1 to the previous one; the parent handles the ends.
   */
  readonly onStep: (direction: 1 | -1) => void
}

/**
 * Position is in pixels from the card's top left corner.
 */
interface Ripple {
  /**
   * The click's time stamp, used as the React key, so a second click during the animation starts a
   * fresh ripple instead of continuing the old one.
   */
  readonly at: number
  readonly left: number
  readonly top: number
}

/** Selecting a card buys nothing: it only draws the eye. */
export function PlanCard(props: PlanCardProps) {
  const { ref, index, offer, reserve, isCurrent, isSelected, isHovered, onSelect, onHover, onStep } = props
  const { plan } = offer
  const reduced = useReducedMotion()
  const transition = useTransitions()
  const selections = useTimesTurnedOn(isSelected)
  const [ripple, setRipple] = useState<Ripple | null>(null)
  const visual = TIER_VISUAL[plan]
  // Selection outranks hover, so a selected card keeps its full lift and glow under the pointer.
  const emphasis = EMPHASIS[isSelected ? 'selected' : isHovered ? 'hovered' : 'resting']
  // The border marks the plan the user has, ahead of hover. Selection has no part in it, being
  // drawn as a separate ring.
  const outline = isCurrent ? 'border-accent' : isHovered ? 'border-faint' : 'border-line'

  const onKeyDown = (event: KeyboardEvent) => {
    // Key presses bubble up from the button inside the card. Without this check, Enter on that
    // button would select the card, and preventDefault would swallow the press.
    if (event.target !== event.currentTarget) return
    if (event.key === 'Enter' || event.key === ' ') onSelect()
    else if (event.key === 'ArrowRight') onStep(1)
    else if (event.key === 'ArrowLeft') onStep(-1)
    else return
    // Keeps Space and the arrows from scrolling the page. Keys that the card doesn't use have
    // returned by now, so Tab still moves the focus.
    event.preventDefault()
  }
  const onClick = (event: MouseEvent) => {
    onSelect()
    // The place is worked out at once, because currentTarget is set only while the event is being
    // handled. When the ripple ends it removes itself, unless a newer one has taken its place.
    if (!reduced) setRipple({ at: event.timeStamp, ...pointIn(event) })
  }

  return (
    <motion.div
      initial={{ opacity: 0, y: 12, scale: 0.985 }}
      animate={{ opacity: 1, y: 0, scale: 1 }}
      transition={transition({ duration: 0.34, delay: index * 0.055, ease: ENTRANCE_EASE })}
      className="grid min-w-0"
    >
      <motion.article
        ref={ref}
        tabIndex={0}
        aria-label={AI_PLAN_LABELS[plan]}
        animate={{ y: emphasis.lift }}
        whileTap={{ scale: 0.988 }}
        transition={{ type: 'spring', stiffness: 440, damping: 32 }}
        onKeyDown={onKeyDown}
        onClick={onClick}
        onPointerEnter={() => onHover(true)}
        onPointerMove={moveSpotlight}
        onPointerLeave={() => onHover(false)}
        className={`group relative isolate flex min-w-0 flex-col gap-3 rounded-2xl border bg-surface p-3.5 outline-focus outline-offset-2 transition-colors focus-visible:outline-2 ${outline}`}
      >
        <div aria-hidden className="pointer-events-none absolute inset-0 -z-10 overflow-hidden rounded-[inherit]">
          <div
            style={{ opacity: emphasis.glow }}
            className={`mask-b-from-0% absolute inset-0 transition-opacity duration-280 ${visual.soft}`}
          />
          {!reduced && <div className="spotlight opacity-0 transition-opacity group-hover:opacity-100" />}
          {!reduced && selections > 0 && <span key={selections} className="sheen animate-sheen" />}
          {ripple && (
            <motion.span
              key={ripple.at}
              style={{ left: ripple.left, top: ripple.top }}
              initial={{ scale: 0.15, opacity: 0.55 }}
              animate={{ scale: 3.1, opacity: 0 }}
              transition={{ duration: 0.55, ease: ENTRANCE_EASE }}
              onAnimationComplete={() => setRipple((newest) => (newest === ripple ? null : newest))}
              className={`absolute -m-20 size-40 rounded-full ${visual.soft}`}
            />
          )}
        </div>
        {isSelected && (
          <motion.span
            layoutId="plan-ring"
            layoutDependency={isSelected}
            transition={SELECTION_SPRING}
            className={`pointer-events-none absolute -inset-px rounded-2xl border-2 ${visual.ring}`}
          />
        )}
        {/* Three cards side by side in a small window have no room for the pill beside the name. */}
        <div className="flex items-start justify-between gap-1 @min-[550px]:@max-[780px]:flex-col-reverse">
          <h4 className="whitespace-nowrap font-semibold">{AI_PLAN_LABELS[plan]}</h4>
          <PlanStatusPill status={offer.pill} emphasized={isSelected} />
        </div>
        <PriceLine price={offer.price} deal={offer.deal} chip={`${visual.soft} ${visual.ink}`} />
        <div>
          <p className="flex flex-wrap items-center gap-x-1 text-muted text-xs">
            <span
              key={selections}
              className={`transition-transform ${visual.ink} ${selections > 0 ? 'animate-twinkle' : ''} ${isHovered && !reduced ? 'rotate-12 scale-110' : ''}`}
            >
              <SparkleIcon size={14} />
            </span>
            <strong className="font-semibold text-ink">{grouped(offer.monthlyTokens)}</strong> AI tokens / month
          </p>
          <AllowanceBar plan={plan} strength={emphasis.bar} />
        </div>
        <PlanOfferAction offer={offer} reserve={reserve} selected={isSelected} onInteract={onSelect} />
      </motion.article>
    </motion.div>
  )
}

/** As a key, it starts an animation anew each time; being on from the start doesn't count. */
function useTimesTurnedOn(on: boolean): number {
  // Starts from the first value with a count of 0, so a card that is selected when it appears
  // plays no sheen.
  const [seen, setSeen] = useState({ on, times: 0 })
  // Setting state while rendering makes React render again at once, and the condition stops that
  // after one round. Only turning on counts: off, on, off, on gives 0, 1, 1, 2.
  if (seen.on !== on) setSeen({ on, times: seen.times + Number(on) })
  return seen.times
}

/** A click that a screen reader makes has no place of its own. */
function pointIn({ currentTarget, clientX, clientY }: MouseEvent) {
  // The rectangle and the pointer are both measured from the viewport, so their difference is the
  // place within the card. For a card at left 200 and top 100, a click at 260, 130 gives 60, 30.
  const { left, top, width, height } = currentTarget.getBoundingClientRect()
  // Coordinates of exactly 0, 0 are taken to mean no pointer, and the centre is used: 120 from the
  // left for a card 240 wide.
  return clientX === 0 && clientY === 0
    ? { left: width / 2, top: height / 2 }
    : { left: clientX - left, top: clientY - top }
}

/** Past React: nothing is rendered anew for a moving pointer. */
function moveSpotlight(event: PointerEvent<HTMLElement>): void {
  const { left, top } = pointIn(event)
  // Set on the card itself; custom properties are inherited, so the spotlight layer inside can
  // pick it up.
  event.currentTarget.style.setProperty('--spotlight', `${left}px ${top}px`)
}
