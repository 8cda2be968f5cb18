/*
 * Draws the table that compares the plans benefit by benefit, with one column per membership. The
 * selected and hovered plans come from the parent, and each cell of a column reports clicks and
 * pointer moves back, so the whole column reacts as one and stays in step with the cards. The
 * table's own state is just which benefit is expanded. Both benefit lists go through the same row
 * function, and Share fills in the cell for each plan.
 */
import { Check, ChevronRight } from 'lucide-react'
import { motion } from 'motion/react'
import { Fragment, useState } from 'react'
import { AI_PLAN_LABELS } from '../../insights/ai-access.ts'
import { INNER_FOCUS_RING } from '../../kit/styles.ts'
import { type Benefit, FEATURES, PLANNED_BENEFITS } from './plan-benefits.ts'
import { ENTRANCE_EASE, SELECTION_SPRING, TIER_VISUAL, useTransitions } from './plan-parts.tsx'
import { AI_MEMBERSHIPS, type Tier } from './plans.ts'

/**
 * One more than the plans, for the column of benefit names. Cells that span the full width rely on
 * it, so adding a membership widens them too.
 */
const COLUMNS = AI_MEMBERSHIPS.length + 1
const ROW = 'border-line border-t-[0.5px]'

interface PlanComparisonProps {
  readonly selected: Tier
  /**
   * Null when the pointer is on no plan, be it a card or a column.
   */
  readonly hovered: Tier | null
  readonly onSelect: (plan: Tier) => void
  /**
   * Takes the plan also on leaving, so the parent can ignore a leave from a plan that is no longer
   * the hovered one.
   */
  readonly onHover: (plan: Tier, active: boolean) => void
}

export function PlanComparison({ selected, hovered, onSelect, onHover }: PlanComparisonProps) {
  // Holds a single benefit, so opening one row closes the other, even across the two lists.
  const [expanded, setExpanded] = useState<Benefit | null>(null)
  const transition = useTransitions()

  /** Makes a cell part of its plan's column, which lights up as one. */
  const column = (plan: Tier, className: string) => ({
    // The button in the column header has no handler of its own: its clicks, including those made
    // by keyboard, bubble up to this one on the cell. Taking it off the cell would leave that
    // button dead.
    onClick: () => onSelect(plan),
    onPointerEnter: () => onHover(plan, true),
    // Moving down within a column leaves one cell and enters the next, which clears the highlight
    // and sets it again for the same plan.
    onPointerLeave: () => onHover(plan, false),
    className: `relative text-center transition-colors ${className} ${plan === selected ? TIER_VISUAL[plan].soft : plan === hovered ? 'bg-fill' : ''}`
  })
  // A plain function called by map, not a component, so it reads the current expanded, selected
  // and hovered values directly and must not call hooks. The fragment carries the key because an
  // open benefit yields two table rows.
  const row = (benefit: Benefit) => {
    // Compares objects, not labels, which works because the benefit lists are constants of their
    // module.
    const open = benefit === expanded
    return (
      <Fragment key={benefit.label}>
        <tr className={ROW}>
          <th scope="row" className="p-0 font-normal">
            <button
              type="button"
              aria-expanded={open}
              onClick={() => setExpanded(open ? null : benefit)}
              className={`flex w-full items-center gap-1.5 rounded-lg px-3 py-2.5 text-left ${INNER_FOCUS_RING}`}
            >
              <ChevronRight
                aria-hidden
                size={14}
                className={`shrink-0 text-muted transition-transform ${open ? 'rotate-90' : ''}`}
              />
              {benefit.label}
            </button>
          </th>
          {AI_MEMBERSHIPS.map(({ plan }) => (
            <td key={plan} {...column(plan, 'px-2 py-2 text-xs')}>
              <Share benefit={benefit} plan={plan} selected={plan === selected} />
            </td>
          ))}
        </tr>
        {open && (
          <tr>
            <td colSpan={COLUMNS} className="bg-fill p-0">
              <motion.div
                initial={{ opacity: 0, height: 0 }}
                animate={{ opacity: 1, height: 'auto' }}
                transition={transition({
                  opacity: { duration: 0.18 },
                  height: { duration: 0.22, ease: ENTRANCE_EASE }
                })}
                className="overflow-hidden"
              >
                <p className="px-8 py-2.5 text-muted">{benefit.detail}</p>
              </motion.div>
            </td>
          </tr>
        )}
      </Fragment>
    )
  }

  // The delay of 0.14 seconds lets the table follow the cards, whose third one starts at 0.11. In
  // a narrow window the table keeps its minimum width of 460 pixels and scrolls sideways inside
  // this frame.
  return (
    <motion.div
      initial={{ opacity: 0, y: 10 }}
      animate={{ opacity: 1, y: 0 }}
      transition={transition({ duration: 0.34, delay: 0.14, ease: ENTRANCE_EASE })}
      className="overflow-x-auto rounded-2xl border-[0.5px] border-line"
    >
      <table className="relative w-full min-w-[460px] table-fixed text-[13px]">
        <caption className="sr-only">Compare plans</caption>
        <thead>
          <tr>
            <th scope="col" className="w-[40%] px-3.5 text-left font-semibold text-muted">
              Features and benefits
            </th>
            {AI_MEMBERSHIPS.map(({ plan }) => (
              <th key={plan} scope="col" {...column(plan, 'p-0')}>
                <button
                  type="button"
                  aria-pressed={plan === selected}
                  className={`w-full rounded-lg py-3 font-semibold ${INNER_FOCUS_RING}`}
                >
                  {AI_PLAN_LABELS[plan]}
                </button>
                {plan === selected && (
                  <motion.span
                    layoutId="plan-column"
                    layoutDependency={selected}
                    transition={SELECTION_SPRING}
                    className={`absolute inset-x-0 bottom-0 h-0.5 ${TIER_VISUAL[plan].solid}`}
                  />
                )}
              </th>
            ))}
          </tr>
        </thead>
        <tbody>{FEATURES.map(row)}</tbody>
        <tbody>
          <tr className={ROW}>
            <th scope="rowgroup" colSpan={COLUMNS} className="bg-fill px-3.5 py-2 text-left font-semibold text-muted">
              Planned member benefits
            </th>
          </tr>
          {PLANNED_BENEFITS.map(row)}
        </tbody>
      </table>
    </motion.div>
  )
}

/** What one plan has of a benefit. */
function Share({
  benefit,
  plan,
  selected
}: {
  /**
   * Decides between the three forms of a cell: check mark, text or dash.
   */
  readonly benefit: Benefit
  readonly plan: Tier
  /**
   * Changes only the look, never what the cell says.
   */
  readonly selected: boolean
}) {
  // The plan's own colour is used only in the selected column; the others stay muted, hovered or
  // not.
  const look = selected ? `font-medium ${TIER_VISUAL[plan].ink}` : 'text-muted'
  // No record at all means that every plan has the benefit. That differs from a record that lacks
  // this plan, which ends in the dash below. The icon is hidden from screen readers, so the words
  // beside it carry the meaning.
  if (!benefit.tiers) {
    return (
      <>
        <Check
          aria-hidden
          size={16}
          className={`mx-auto transition-transform ${look} ${selected ? 'scale-115' : ''}`}
        />
        <span className="sr-only">Included</span>
      </>
    )
  }
  // For email support, pro yields its own wording, while a plan without an entry yields undefined
  // and falls through.
  const text = benefit.tiers[plan]
  if (text) return <span className={look}>{text}</span>
  // A dash would be read out poorly or not at all, so screen readers get a word instead.
  return (
    <>
      <span aria-hidden className={look}>
        —
      </span>
      <span className="sr-only">None</span>
    </>
  )
}
