import { Check } from 'lucide-react'
import type { ReactNode } from 'react'

export interface MenuRowProps {
  readonly children: ReactNode
  readonly icon?: ReactNode
  readonly checked?: boolean
  readonly danger?: boolean
}

/** What stands in a row of a menu: icon, label, check mark. */
export function MenuRowContent({ children, icon, checked = false, danger = false }: MenuRowProps) {
  const iconInk = danger ? '' : 'text-muted group-data-[disabled]:text-faint group-data-[highlighted]:text-ink'
  return (
    <>
      {icon && <span className={`grid w-5 shrink-0 place-items-center ${iconInk}`}>{icon}</span>}
      <span className="min-w-0 flex-1 truncate">{children}</span>
      {checked && <Check aria-hidden size={16} className="shrink-0 text-accent-ink" />}
    </>
  )
}
