/*
 * Holds the class strings, colours and small pieces of markup that the dashboard's cards are put
 * together from. Colours travel as CSS variables: a tone or a category becomes the name of a
 * variable, and tinted passes such a colour on to the tint classes of an element. The components
 * keep no state and draw only what their props say.
 */
import type { LucideIcon } from 'lucide-react'
import type { CSSProperties, ReactNode } from 'react'
import { Badge } from '../../kit/badge.tsx'
import { FOCUS_RING } from '../../kit/styles.ts'
import type { CategoryStat } from '../figures/snapshot.ts'

/**
 * toneColor builds a variable's name from the tone, so a new tone also needs its `--tone-`
 * variable in the styles.
 */
export type Tone = 'blue' | 'indigo' | 'orange' | 'teal' | 'purple' | 'green'

/**
 * min-w-0 lets a card get narrower than its content inside a grid or flex row; without it the
 * truncated lines in it would push it wider.
 */
export const CARD = 'min-w-0 rounded-[20px] border-[0.5px] border-line bg-surface shadow-soft'
/** A card that leads somewhere. */
export const CARD_BUTTON = `${CARD} group text-left transition-colors hover:bg-panel ${FOCUS_RING}`
/** A line of a card that leads somewhere; its ground reaches a little beyond the card's text. */
export const ROW_BUTTON = `-mx-2 w-[calc(100%+1rem)] rounded-xl px-2 text-left transition-colors hover:bg-fill ${FOCUS_RING}`

export function tinted(color: string): CSSProperties {
  // React's type for styles has no custom properties, hence the cast.
  return { '--tint': color } as CSSProperties
}

export const toneColor = (tone: Tone): string => `var(--tone-${tone})`
export const categoryColor = ({ category }: CategoryStat): string => `var(--category-${category})`

export function IconChip({ icon: Icon, tone }: { readonly icon: LucideIcon; readonly tone: Tone }) {
  return (
    <span
      aria-hidden
      style={tinted(toneColor(tone))}
      className="grid size-9 shrink-0 place-items-center rounded-xl bg-tint/14 text-tint"
    >
      <Icon size={18} strokeWidth={1.9} />
    </span>
  )
}

interface CardHeadingProps {
  readonly title: string
  /**
   * Undefined leaves the badge out, whereas 0 would show one. DashboardAttention therefore passes
   * `items.length || undefined`.
   */
  readonly count?: number | undefined
  readonly subtitle?: string
  /** Stands at the right end. */
  readonly children?: ReactNode
}

export function CardHeading({ title, count, subtitle, children }: CardHeadingProps) {
  return (
    <div className="flex min-h-8 flex-wrap items-center justify-between gap-x-4 gap-y-1">
      <div className="min-w-0">
        <h2 className="flex items-center gap-2 font-semibold text-[15px]">
          {title} {count !== undefined && <Badge>{count}</Badge>}
        </h2>
        {subtitle && <p className="text-[13px] text-muted">{subtitle}</p>}
      </div>
      {children}
    </div>
  )
}

/** A title over its explanation, one line each. */
export function TwoLines({ title, subtitle }: { readonly title: string; readonly subtitle: string }) {
  // The lone space keeps title and subtitle apart where their text is read in one go, as in the
  // name of a button around them.
  return (
    <span className="min-w-0 flex-1">
      <span className="block truncate font-medium">{title}</span>{' '}
      <span className="block truncate text-[13px] text-muted">{subtitle}</span>
    </span>
  )
}

interface BarProps {
  /** In percent. */
  readonly length: number
  readonly color: string
  /** Makes it a progress bar; without a name it only illustrates a number beside it. */
  readonly label?: string
  /**
   * Replaces the default instead of adding to it, so a caller's own classes have to bring a
   * display and a height; without them the bar would collapse.
   */
  readonly className?: string
}

/**
 * Callers keep `length` between 0 and 100, as nothing is clamped here: it goes unchanged into the
 * width and into the value that is read out.
 */
export function Bar({ length, color, label, className = 'block h-1.5' }: BarProps) {
  const meaning = label
    ? { role: 'progressbar', 'aria-label': label, 'aria-valuemin': 0, 'aria-valuemax': 100, 'aria-valuenow': length }
    : { 'aria-hidden': true }
  return (
    <span {...meaning} className={`overflow-hidden rounded-full bg-fill ${className}`}>
      <span
        style={{ width: `${length}%`, background: color }}
        className="block h-full rounded-full transition-[width] duration-300 forced-color-adjust-none"
      />
    </span>
  )
}

/** The categories that have mail, side by side. */
export function CategoryBar({
  categories,
  thin
}: {
  readonly categories: readonly CategoryStat[]
  /**
   * Makes the bar lower and takes the tooltips away. It is either set or left out; the type has no
   * false.
   */
  readonly thin?: true
}) {
  // Empty categories must go first, as the minimum width would give even them a visible piece. The
  // rest grow from nothing in proportion to their counts: 30 and 10 share the room three to one,
  // gaps aside. The minimum keeps a category with one mail visible beside one with thousands. If
  // none is left, the grey ground shows as an empty bar.
  const filled = categories.filter(({ count }) => count > 0)
  return (
    <span
      aria-hidden
      className={`flex gap-0.5 overflow-hidden rounded-full forced-color-adjust-none ${thin ? 'h-1.5' : 'h-2.5'} ${filled.length === 0 ? 'bg-fill' : ''}`}
    >
      {filled.map((stat) => (
        <span
          key={stat.category}
          title={thin ? undefined : `${stat.label}: ${stat.count} (${stat.share}%)`}
          style={{ flexGrow: stat.count, minWidth: thin ? 4 : 6, background: categoryColor(stat) }}
          className="basis-0"
        />
      ))}
    </span>
  )
}
