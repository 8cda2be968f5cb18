import type { CSSProperties } from 'react'
import type { MailAddress } from '../../shared/email-address.ts'
import { avatarColors, initials } from './people.ts'

interface AvatarProps {
  readonly address: MailAddress
  readonly size?: number
  readonly className?: string
}

/** The initials of a person, in their colours. */
export function Avatar({ address, size = 36, className = '' }: AvatarProps) {
  const { bg, fg } = avatarColors(address.email || address.name || '?')
  const style: CSSProperties = {
    width: size,
    height: size,
    fontSize: Math.round(size * 0.36),
    background: `light-dark(${bg}, color-mix(in srgb, ${fg} 28%, #1c1d21))`,
    color: `light-dark(${fg}, color-mix(in srgb, ${fg} 40%, white))`
  }
  return (
    <span
      aria-hidden
      style={style}
      className={`grid shrink-0 select-none place-items-center rounded-full font-semibold leading-none ${className}`}
    >
      {initials(address)}
    </span>
  )
}
