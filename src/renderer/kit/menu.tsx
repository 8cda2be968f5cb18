import { DropdownMenu } from 'radix-ui'
import { type ComponentProps, type FocusEvent, type ReactNode, useRef } from 'react'
import { keepFocusTaken } from './focus-lost.ts'
import { MenuRowContent, type MenuRowProps } from './menu-row.tsx'
import { menuPanel, menuRow, menuSeparator, rowIndent } from './menu-styles.ts'

export const MenuRoot = DropdownMenu.Root

/** Takes the button that opens the menu. */
export function MenuTrigger({ children }: { readonly children: ReactNode }) {
  return <DropdownMenu.Trigger asChild>{children}</DropdownMenu.Trigger>
}

type MenuContentProps = Pick<
  ComponentProps<typeof DropdownMenu.Content>,
  'children' | 'align' | 'side' | 'className' | 'style' | 'onCloseAutoFocus'
>

export function MenuContent({
  align = 'end',
  side = 'bottom',
  className = '',
  onCloseAutoFocus,
  ...props
}: MenuContentProps) {
  const openedByKey = useRef(false)
  const noteOpener = ({ relatedTarget, currentTarget }: FocusEvent) => {
    if (currentTarget.contains(relatedTarget)) return
    openedByKey.current = relatedTarget?.matches('[aria-haspopup="menu"]') ?? false
  }
  // The mouse has left the keyboard where it was, and the window takes it back there.
  const leaveKeyboard = (event: Event) => (openedByKey.current ? keepFocusTaken(event) : event.preventDefault())
  return (
    <DropdownMenu.Portal>
      <DropdownMenu.Content
        {...props}
        onFocus={noteOpener}
        onCloseAutoFocus={onCloseAutoFocus ?? leaveKeyboard}
        align={align}
        side={side}
        sideOffset={6}
        collisionPadding={8}
        className={`${menuPanel} max-h-(--radix-dropdown-menu-content-available-height) min-w-[200px] origin-(--radix-dropdown-menu-content-transform-origin) ${className}`}
      />
    </DropdownMenu.Portal>
  )
}

export interface MenuItemProps extends MenuRowProps {
  /** Preventing the event's default keeps the menu open. */
  readonly onSelect?: (event: Event) => void
  readonly disabled?: boolean
  /** One level of a folder tree each. */
  readonly indent?: number
}

export function MenuItem({ onSelect, disabled = false, indent = 0, ...row }: MenuItemProps) {
  return (
    <DropdownMenu.Item
      {...(onSelect && { onSelect })}
      {...(row.checked !== undefined && { role: 'menuitemcheckbox', 'aria-checked': row.checked })}
      disabled={disabled}
      style={rowIndent(indent)}
      className={`${menuRow} ${row.danger ? 'text-danger' : ''}`}
    >
      <MenuRowContent {...row} />
    </DropdownMenu.Item>
  )
}

/** The heading of a menu that bears the same name. */
export function MenuLabel({ children }: { readonly children: ReactNode }) {
  return (
    <DropdownMenu.Label className="px-2 pt-1.5 pb-1 font-semibold text-muted text-xs">{children}</DropdownMenu.Label>
  )
}

/** Items below a heading. Keys pass the heading by, so a screen reader tells it with the first item that they reach. */
export function MenuGroup({ label, children }: { readonly label: string; readonly children: ReactNode }) {
  return (
    <DropdownMenu.Group aria-label={label}>
      <MenuLabel>{label}</MenuLabel>
      {children}
    </DropdownMenu.Group>
  )
}

export function MenuSeparator() {
  return <DropdownMenu.Separator className={menuSeparator} />
}
