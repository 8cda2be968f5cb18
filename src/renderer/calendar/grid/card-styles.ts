import { INNER_FOCUS_RING } from '../../kit/styles.ts'

const card = `pointer-events-auto flex w-full min-w-0 overflow-hidden rounded-md border-tint border-l-[3px] bg-tint-soft px-1.5 text-left text-tint-ink text-xs ${INNER_FOCUS_RING}`

/** One line, in the all-day row and the cells of a month. */
export const chipCard = `${card} h-5 shrink-0 items-center gap-1`
/** Fills its box among the hours. Where many stand side by side, what is marked so leaves the title alone. */
export const boxCard = `@container ${card} h-full py-1`
