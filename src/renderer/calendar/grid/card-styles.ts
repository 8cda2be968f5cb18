import { INNER_FOCUS_RING } from '../../kit/styles.ts'

const card = `pointer-events-auto flex w-full min-w-0 overflow-hidden rounded-md border-tint border-l-[3px] bg-tint-soft px-1.5 text-left text-tint-ink text-xs ${INNER_FOCUS_RING}`

/** One line, in the all-day row and the cells of a month. */
export const chipCard = `${card} h-5 shrink-0 items-center gap-1`
/** Fills its box among the hours. Where many stand side by side, the title stands alone. */
export const boxCard = `@container ${card} h-full py-1`
/** Of such a box. Where it is narrow, even words break, and the title has the room of the times as well. */
export const boxTitle = '@max-[40px]:wrap-anywhere @max-[40px]:-mx-1 shrink-0 font-medium'
