import type { ComponentPropsWithRef } from 'react'
import { FOCUS_RING } from './styles.ts'

const SIZES = { sm: 'size-8', md: 'size-9', lg: 'size-10' } as const
const OWN_SIZE = /(?:^| )size-/

interface IconButtonProps extends Omit<ComponentPropsWithRef<'button'>, 'aria-label' | 'title'> {
  /** The accessible name and the tooltip. */
  readonly label: string
  readonly size?: keyof typeof SIZES
  readonly active?: boolean
  readonly glass?: boolean
}

/** A circular button that shows only an icon. */
export function IconButton({
  label,
  size = 'md',
  active = false,
  glass = false,
  type = 'button',
  className = '',
  ...attributes
}: IconButtonProps) {
  const ink = active ? 'text-accent-ink' : 'text-ink-secondary enabled:hover:text-ink'
  // Of two sizes the style sheet's order would choose, not the caller.
  const box = OWN_SIZE.test(className) ? '' : SIZES[size]
  const ground = glass
    ? 'border-[0.5px] border-line bg-glass shadow-soft enabled:hover:bg-raised'
    : 'enabled:hover:bg-fill enabled:active:bg-fill-strong'
  return (
    <button
      {...attributes}
      type={type}
      aria-label={label}
      title={label}
      className={`no-drag grid shrink-0 place-items-center rounded-full transition-colors disabled:pointer-events-none disabled:opacity-40 ${box} ${ink} ${ground} ${FOCUS_RING} ${className}`}
    />
  )
}
