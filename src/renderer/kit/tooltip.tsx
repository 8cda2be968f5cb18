/*
 * Shows a short label next to a control through Radix's tooltip parts, in a portal so that no
 * clipping parent cuts it off. `TooltipProvider` must stand above every `Tooltip`, because Radix's
 * root reads shared state from it and throws without it.
 */
import { Tooltip as Primitive } from 'radix-ui'
import type { ComponentProps, ReactNode } from 'react'

export const TooltipProvider = Primitive.Provider

interface TooltipProps extends Pick<ComponentProps<typeof Primitive.Content>, 'side'> {
  readonly label: ReactNode
  readonly children: ReactNode
}

/** A few words beside a control that names itself only to screen readers. */
export function Tooltip({ label, side = 'bottom', children }: TooltipProps) {
  // `asChild` puts the trigger's handlers and ref on the child instead of adding a button around
  // it, so `children` has to be one element that accepts both.
  return (
    <Primitive.Root>
      <Primitive.Trigger asChild>{children}</Primitive.Trigger>
      <Primitive.Portal>
        <Primitive.Content
          side={side}
          sideOffset={6}
          collisionPadding={8}
          className="no-drag pointer-events-none z-50 rounded-lg border-[0.5px] border-line bg-menu px-2.5 py-1 text-xs shadow-float data-[state=delayed-open]:animate-fade-in"
        >
          {label}
        </Primitive.Content>
      </Primitive.Portal>
    </Primitive.Root>
  )
}
