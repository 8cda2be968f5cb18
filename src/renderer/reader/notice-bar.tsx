import type { LucideIcon } from 'lucide-react'
import type { ReactNode } from 'react'

interface NoticeBarProps {
  readonly icon: LucideIcon
  readonly children: string
  /** Pill buttons. */
  readonly actions: ReactNode
  /** The text changes while the bar is there, and screen readers tell. */
  readonly live?: boolean
}

/** Tells above a mail what is special about how it is shown. */
export function NoticeBar({ icon: Icon, children, actions, live = false }: NoticeBarProps) {
  return (
    <div className="flex min-h-10 items-center gap-2.5 rounded-[20px] bg-fill py-1 pr-1 pl-3.5 text-ink-secondary text-sm">
      <Icon aria-hidden size={17} className="shrink-0 text-muted" />
      <p {...(live && { role: 'status' })} className="min-w-0 flex-1">
        {children}
      </p>
      {actions}
    </div>
  )
}
