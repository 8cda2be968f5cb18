import type { MailAccount } from '../../../shared/mail-account.ts'
import { avatarColors } from '../../kit/people.ts'

/** A square with the first letter of the account's address. */
export function AccountBadge({ account, size = 20 }: { readonly account: MailAccount; readonly size?: number }) {
  const { fg } = avatarColors(account.email)
  const letter = Array.from(account.email || account.displayName || '?')[0]?.toUpperCase()
  return (
    <span
      aria-hidden
      className="grid shrink-0 select-none place-items-center rounded-[5px] font-semibold leading-none"
      style={{
        width: size,
        height: size,
        fontSize: Math.round(size * 0.6),
        background: `light-dark(${fg}, color-mix(in srgb, ${fg} 38%, #1c1d21))`,
        color: `light-dark(white, color-mix(in srgb, ${fg} 35%, white))`
      }}
    >
      {letter}
    </span>
  )
}
