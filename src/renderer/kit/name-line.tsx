interface NameLineProps {
  readonly name: string
  /** What tells who it really is, such as the address, with whatever stands between the two. */
  readonly after: string
  readonly className?: string
}

/** A person in one line. What doesn't fit goes from the name: anyone can choose one that fills the line. */
export function NameLine({ name, after, className = '' }: NameLineProps) {
  return (
    <span className={`flex min-w-0 ${className}`}>
      <span className="max-w-max grow basis-0 truncate">{name}</span>
      <span className="overflow-hidden text-ellipsis whitespace-pre">{after}</span>
    </span>
  )
}
