import type { LucideIcon } from 'lucide-react'
import type { ReactNode } from 'react'

interface EmptyNoteProps {
  readonly icon: LucideIcon
  readonly title?: string
  readonly children: ReactNode
  /** The way to fill the place. */
  readonly action?: ReactNode
  readonly className: string
}

/** Stands where there is nothing to show, and says why. */
export function EmptyNote({ icon: Icon, title, children, action, className }: EmptyNoteProps) {
  return (
    <div className={`flex flex-col items-center justify-center gap-1 px-6 text-center text-muted ${className}`}>
      <Icon aria-hidden size={34} strokeWidth={1.4} className="mb-2" />
      {title && <p className="font-semibold text-ink">{title}</p>}
      <p className="max-w-md text-balance">{children}</p>
      {action && <div className="mt-4">{action}</div>}
    </div>
  )
}
