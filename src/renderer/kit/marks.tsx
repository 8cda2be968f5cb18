import { Check, Mail } from 'lucide-react'

interface CheckMarkProps {
  readonly checked: boolean
  readonly className?: string
}

/** A box that shows a choice; the control around it carries the state. */
export function CheckMark({ checked, className = '' }: CheckMarkProps) {
  const look = checked ? 'border-accent bg-accent text-white' : 'border-faint'
  return (
    <span
      aria-hidden
      className={`grid size-[18px] shrink-0 place-items-center rounded-md border-[1.5px] ${look} ${className}`}
    >
      {checked && <Check size={13} strokeWidth={3} />}
    </span>
  )
}

interface UnreadIconProps {
  readonly size?: number
  readonly strokeWidth?: number
}

/** A closed envelope with a dot: "Mark as Unread". */
export function UnreadIcon({ size = 18, strokeWidth = 1.8 }: UnreadIconProps) {
  return (
    <span aria-hidden className="relative inline-flex">
      <Mail size={size} strokeWidth={strokeWidth} />
      <span className="absolute -top-0.5 -right-0.5 size-1.5 rounded-full bg-current" />
    </span>
  )
}
