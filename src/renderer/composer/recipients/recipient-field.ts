import type { MailAddress } from '../../../shared/email-address.ts'
import { emailKey } from '../../../shared/email-address.ts'
import { formatAddress, parseAddressList } from '../../kit/people.ts'

/** The address being typed: all after the last comma or semicolon that isn't part of a quoted name. */
export function recipientToken(field: string): { readonly start: number; readonly text: string } {
  let start = 0
  let quoted = false
  for (let index = 0; index < field.length; index++) {
    const character = field.charAt(index)
    if (character === '"') quoted = !quoted
    else if (!quoted && (character === ',' || character === ';')) start = index + 1
  }
  const rest = field.slice(start)
  return { start: start + rest.length - rest.trimStart().length, text: rest.trim() }
}

/** Puts a contact in the place of the address being typed, ready for the next one. */
export function withSuggestion(field: string, address: MailAddress): string {
  return `${field.slice(0, recipientToken(field).start)}${formatAddress(address)}, `
}

/** Who is in the field already, by address. */
export function takenAddresses(field: string): ReadonlySet<string> {
  return new Set(parseAddressList(field).addresses.map(({ email }) => emailKey(email)))
}
