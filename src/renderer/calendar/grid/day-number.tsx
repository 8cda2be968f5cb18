/**
 * Draws the local day of the month in a circle, filled with accent colour for today.
 */
export function DayNumber({ day, today }: { readonly day: number; readonly today: boolean }) {
  return (
    <span
      className={`grid size-6 place-items-center rounded-full font-medium text-sm tabular-nums ${today ? 'bg-accent text-white' : ''}`}
    >
      {new Date(day).getDate()}
    </span>
  )
}
