interface SkeletonLinesProps {
  readonly label: string
  /** In percent, one for each line. */
  readonly widths: readonly number[]
}

/** Keeps the place of text that is being written. */
export function SkeletonLines({ label, widths }: SkeletonLinesProps) {
  return (
    <div role="img" aria-label={label} className="flex animate-pulse flex-col gap-2.5">
      {widths.map((width) => (
        <span key={width} style={{ width: `${width}%` }} className="h-3 rounded-full bg-fill-strong" />
      ))}
    </div>
  )
}
