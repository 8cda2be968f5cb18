/*
 * Provides the two building blocks of the sidebar's lists: a row that is one full-width button,
 * and a titled section with an action beside its heading. The row holds no selection of its own;
 * its caller passes active and handles the click. Its only state is whether its context menu is
 * open, and that matters only when a menu is given.
 */
import { type ReactNode, useState } from 'react'
import { ContextMenuContent, ContextMenuRoot, ContextMenuTrigger } from '../../kit/context-menu.tsx'
import { formatCount } from '../../kit/formats.ts'
import { FOCUS_RING } from '../../kit/styles.ts'

/**
 * Equals the section title's pl-2.5 at a 16px root (2.5 × 4px), so unindented rows start level
 * with the headings.
 */
const INDENT_PX = 10

interface SidebarItemProps {
  readonly icon: ReactNode
  readonly label: string
  /**
   * Undefined is allowed so that a caller can pass on a failed lookup; it counts as 0, and 0 shows
   * no badge.
   */
  readonly count?: number | undefined
  /** The count that calls for the user. */
  readonly countStands?: boolean
  readonly active?: boolean
  readonly onClick: () => void
  /** For an item that opens and closes a group. */
  readonly expanded?: boolean
  /** From the row's left edge to its icon. */
  readonly indent?: number
  readonly tooltip?: string
  readonly menu?: ReactNode
}

/** The row of every entry in the sidebar. */
export function SidebarItem({
  icon,
  label,
  count = 0,
  countStands = false,
  active = false,
  onClick,
  expanded,
  indent = INDENT_PX,
  tooltip,
  menu
}: SidebarItemProps) {
  const [menuOpen, setMenuOpen] = useState(false)
  // The active ground wins over the others. An open menu keeps the hover colour on its row, so it
  // stays clear which entry the menu belongs to once the pointer has moved off.
  const ground = active ? 'bg-fill-strong font-medium' : menuOpen ? 'bg-fill' : 'hover:bg-fill'
  const row = (
    <button
      type="button"
      title={tooltip}
      aria-current={active ? 'page' : undefined}
      aria-expanded={expanded}
      onClick={onClick}
      style={{ paddingLeft: indent }}
      className={`no-drag flex h-9 w-full shrink-0 items-center gap-2 rounded-xl pr-2.5 text-left transition-colors ${FOCUS_RING} ${ground}`}
    >
      <span className={`grid w-6 shrink-0 place-items-center ${active ? 'text-accent-ink' : 'text-ink-secondary'}`}>
        {icon}
      </span>
      <span className="min-w-0 flex-1 truncate">{label}</span>
      {count > 0 && (
        <span
          className={`rounded-full px-1.5 font-medium text-xs leading-5 ${countStands ? 'bg-accent-soft text-accent-ink' : 'text-muted'}`}
        >
          {formatCount(count)}
        </span>
      )}
    </button>
  )
  if (!menu) return row
  return (
    <ContextMenuRoot modal={false} onOpenChange={setMenuOpen}>
      <ContextMenuTrigger>{row}</ContextMenuTrigger>
      <ContextMenuContent>{menu}</ContextMenuContent>
    </ContextMenuRoot>
  )
}

interface SidebarSectionProps {
  readonly title: string
  readonly action: ReactNode
  readonly children?: ReactNode
}

export function SidebarSection({ title, action, children }: SidebarSectionProps) {
  return (
    <section aria-label={title} className="mt-5 flex flex-col gap-0.5">
      <div className="flex h-7 items-center justify-between pr-1 pl-2.5">
        <h2 className="font-semibold text-muted text-xs">{title}</h2>
        {action}
      </div>
      {children}
    </section>
  )
}
