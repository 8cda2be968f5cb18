import { ContextMenu } from 'radix-ui'
import type { ComponentProps, ReactNode } from 'react'
import { menuPanel, menuSeparator } from './menu-styles.ts'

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

export const contextMenuPanel = `${menuPanel} min-w-[220px] max-w-[320px]`

export function ContextMenuContent({ children, className = '' }: ContextMenuContentProps) {
  return (
    <ContextMenu.Portal>
      <ContextMenu.Content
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
