// The looks that recur, by their role. A component adds its own size and place.

/** Shown only when the focus came from the keyboard. */
export const FOCUS_RING = 'outline-focus outline-offset-1 focus-visible:outline-2'
/** For a control that fills its place up to an edge which cuts off what is outside. */
export const INNER_FOCUS_RING = 'outline-focus -outline-offset-2 focus-visible:outline-2'

const button = `no-drag inline-flex shrink-0 items-center justify-center gap-1.5 whitespace-nowrap transition-colors disabled:opacity-50 ${FOCUS_RING}`
const pill = `${button} rounded-full forced-colors:border`

export const fieldClass = `h-10 w-full min-w-0 select-text text-ellipsis rounded-full border border-transparent bg-fill px-4 text-ink transition-colors placeholder:text-muted focus:border-accent focus:outline-hidden disabled:opacity-60`
/** A field inside a card. */
export const cardField = fieldClass.replace('bg-fill', 'bg-surface')

export const primaryButton = `${pill} h-10 bg-accent px-5 font-semibold text-white enabled:hover:bg-accent-hover`
export const secondaryButton = `${pill} h-10 bg-fill px-5 font-medium text-ink enabled:hover:bg-fill-strong`
export const pillPrimary = `${pill} h-9 bg-accent px-4 font-semibold text-white enabled:hover:bg-accent-hover`
/** Beside tinted pills, and as high. */
export const smallPrimary = `${pill} h-8 bg-accent px-3.5 font-semibold text-white enabled:hover:bg-accent-hover`
export const pillTinted = `${pill} h-8 bg-fill px-3.5 font-medium text-ink enabled:hover:bg-fill-strong`
export const linkButton = `${button} rounded-sm font-medium text-accent-ink enabled:hover:underline`
export const quietButton = `${pill} h-8 px-3 text-muted enabled:hover:bg-fill enabled:hover:text-ink`

export const errorNote = 'rounded-2xl bg-danger-soft px-4 py-2.5 text-danger text-sm'
export const rowSeparator = 'border-line border-b-[0.5px] last:border-b-0'

export const dialogOverlayClass =
  'no-drag fixed inset-0 z-40 bg-backdrop in-data-gpu:backdrop-blur-[2px] data-[state=open]:animate-fade-in'
export const dialogSheetClass =
  'no-drag fixed top-1/2 left-1/2 z-40 flex -translate-x-1/2 -translate-y-1/2 flex-col overflow-hidden rounded-3xl border-[0.5px] border-line bg-sheet shadow-float outline-focus focus-visible:outline-2 data-[state=open]:animate-sheet-in'

/** On what the user is writing in: the notices keep clear of its buttons. */
export const BELOW_NOTICES = '[anchor-name:--below-notices]'
/** Where that leaves room for the notices; the window's edge when nothing is being written. */
export const ABOVE_WRITING = 'calc(anchor(--below-notices top, 0px) + 20px)'
