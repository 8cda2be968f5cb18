import { ChevronRight } from 'lucide-react'
import { ContextMenu } from 'radix-ui'
import type { ComponentProps, ReactNode } from 'react'
import { keepFocusTaken } from './focus-lost.ts'
import { MenuRowContent, type MenuRowProps } from './menu-row.tsx'
import { menuPanel, menuRow, menuSeparator, rowIndent } from './menu-styles.ts'

export const ContextMenuRoot = ContextMenu.Root

/** The area whose right-click opens the menu. */
export function ContextMenuTrigger({ children, ...props }: ComponentProps<typeof ContextMenu.Trigger>) {
  return (
    <ContextMenu.Trigger {...props} asChild>
      {children}
    </ContextMenu.Trigger>
  )
}

interface ContextMenuContentProps {
  readonly children: ReactNode
  readonly className?: string
}

const contextMenuPanel = `${menuPanel} min-w-[220px] max-w-[320px]`

export function ContextMenuContent({ children, className = '' }: ContextMenuContentProps) {
  return (
    <ContextMenu.Portal>
      <ContextMenu.Content
        onCloseAutoFocus={keepFocusTaken}
        collisionPadding={8}
        className={`${contextMenuPanel} max-h-(--radix-context-menu-content-available-height) origin-(--radix-context-menu-content-transform-origin) ${className}`}
      >
        {children}
      </ContextMenu.Content>
    </ContextMenu.Portal>
  )
}

export function ContextMenuSeparator() {
  return <ContextMenu.Separator className={menuSeparator} />
}

interface ContextMenuItemProps extends Omit<MenuRowProps, 'checked'> {
  /** Preventing the event's default keeps the menu open. */
  readonly onSelect?: (event: Event) => void
  readonly disabled?: boolean
  readonly indent?: number
}

export function ContextMenuItem({ onSelect, disabled = false, indent = 0, ...row }: ContextMenuItemProps) {
  return (
    <ContextMenu.Item
      {...(onSelect && { onSelect })}
      disabled={disabled}
      style={rowIndent(indent)}
      className={`${menuRow} ${row.danger ? 'text-danger' : ''}`}
    >
      <MenuRowContent {...row} />
    </ContextMenu.Item>
  )
}

interface ContextMenuSubProps {
  readonly label: string
  readonly icon?: ReactNode
  readonly children: ReactNode
  readonly onOpenChange?: (open: boolean) => void
}

export function ContextMenuSub({ label, icon, children, onOpenChange }: ContextMenuSubProps) {
  return (
    <ContextMenu.Sub {...(onOpenChange && { onOpenChange })}>
      <ContextMenu.SubTrigger style={rowIndent(0)} className={menuRow}>
        <MenuRowContent icon={icon}>{label}</MenuRowContent>
        <ChevronRight aria-hidden size={15} className="shrink-0 text-muted" />
      </ContextMenu.SubTrigger>
      <ContextMenu.Portal>
        <ContextMenu.SubContent
          sideOffset={6}
          alignOffset={-6}
          collisionPadding={8}
          className={`${contextMenuPanel} max-h-(--radix-context-menu-content-available-height)`}
        >
          {children}
        </ContextMenu.SubContent>
      </ContextMenu.Portal>
    </ContextMenu.Sub>
  )
}
