import type { MouseEvent, ReactNode } from 'react'
import { FOCUS_RING } from '../kit/styles.ts'

/** The ground of whatever floats beside selected text. Opaque: other text lies right under it. */
export const floatingPanel = 'no-drag border-[0.5px] border-line bg-surface text-ink text-sm shadow-float'

/** For a toolbar's root: a press on it takes neither the selection nor the focus away, except on its own text. */
export function keepSelection(event: MouseEvent): void {
  if (!(event.target instanceof Element && event.target.closest('[data-selectable]'))) event.preventDefault()
}

export function ToolbarPill({ children }: { readonly children: ReactNode }) {
  return (
    <div role="toolbar" aria-label="Selected text" className={`flex items-center rounded-full p-1 ${floatingPanel}`}>
      {children}
    </div>
  )
}

export function PillDivider() {
  return <span aria-hidden className="mx-1 h-4 w-px shrink-0 bg-line" />
}

interface ToolButtonProps {
  readonly icon?: ReactNode
  readonly onClick: () => void
  /** Its text. */
  readonly children: ReactNode
}

export function ToolButton({ icon, onClick, children }: ToolButtonProps) {
  return (
    <button
      type="button"
      onClick={onClick}
      className={`flex h-8 shrink-0 items-center gap-1.5 whitespace-nowrap rounded-full px-2.5 font-medium transition-colors hover:bg-fill ${FOCUS_RING}`}
    >
      {icon && (
        <span aria-hidden className="text-ink-secondary">
          {icon}
        </span>
      )}
      {children}
    </button>
  )
}
