import { isValidEmail } from '../../shared/email-address.ts'

const MAX_USERNAME_CHARS = 320
const PLACEHOLDER = /%(?:EMAILADDRESS|EMAILLOCALPART|EMAILDOMAIN|LOGIN)%/g

/** The login name that a settings record's template gives, if it is one and everything for it is known. */
export function resolveSchoolUsername(template: string, email: string, login: string): string | undefined {
  const [address, ownLogin] = [email.trim(), login.trim()]
  if (!isValidEmail(address)) return undefined
  if (template.includes('%LOGIN%') && ownLogin === '') return undefined
  const fixed = template.replace(PLACEHOLDER, '')
  if (fixed === template || fixed.includes('%')) return undefined

  const at = address.lastIndexOf('@')
  const values: Readonly<Record<string, string>> = {
    '%EMAILADDRESS%': address,
    '%EMAILLOCALPART%': address.slice(0, at),
    '%EMAILDOMAIN%': address.slice(at + 1).toLowerCase(),
    '%LOGIN%': ownLogin
  }
  // By a function: a "$" in a login name is no instruction.
  const username = template.replace(PLACEHOLDER, (placeholder) => values[placeholder] ?? '')
  const usable = username !== '' && username.length <= MAX_USERNAME_CHARS && !/[\r\n\0]/.test(username)
  return usable ? username : undefined
}
