import { Popover } from 'radix-ui'
import type { ComponentProps } from 'react'
import { keepFocusTaken } from './focus-lost.ts'
import { menuPanel } from './menu-styles.ts'

export const PopoverRoot = Popover.Root
export const PopoverTrigger = Popover.Trigger
export const PopoverAnchor = Popover.Anchor
export const PopoverClose = Popover.Close

/** A floating panel for more than a menu holds. */
export function PopoverContent({ className = '', onCloseAutoFocus, ...props }: ComponentProps<typeof Popover.Content>) {
  return (
    <Popover.Portal>
      <Popover.Content
        sideOffset={6}
        collisionPadding={8}
        {...props}
        data-popover
        className={`${menuPanel} ${className}`}
        onCloseAutoFocus={(event) => {
          onCloseAutoFocus?.(event)
          keepFocusTaken(event)
        }}
        onFocusOutside={(event) => {
          // Tab leads into the toolbar for text that is selected here.
          if (event.target instanceof Element && event.target.closest('[data-selection-ui]')) event.preventDefault()
        }}
      />
    </Popover.Portal>
  )
}
