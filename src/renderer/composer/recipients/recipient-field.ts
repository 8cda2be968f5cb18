import type { MailAddress } from '../../../shared/email-address.ts'
import { emailKey } from '../../../shared/email-address.ts'
import { squashWhitespace } from '../../../shared/text.ts'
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
  const { start } = recipientToken(field)
  // Whoever types "Lee, A" for "Lee, Ann" means one person.
  const before = recipientToken(field.slice(0, start).replace(/,\s*$/, ''))
  const isSurname = before.text !== '' && address.name?.toLowerCase().startsWith(`${before.text.toLowerCase()},`)
  return `${field.slice(0, isSurname ? before.start : start)}${formatAddress(address)}, `
}

/** A person as other programs copy them, "Lee, Ann <ann@…>", or as a row of a spreadsheet. */
const COPIED_PERSON = /^([^"@<]*)[<\t]([^\s<>]+@[^\s<>]+)>?$/

/** A copied list as the field needs it: in one line, with quotes around names that have a comma. */
export function pastedRecipients(text: string): string {
  const entries = text.split(/[;\r\n]+/).map((entry) => entry.trim())
  const people = entries.map((entry) => {
    const [, name = '', email] = COPIED_PERSON.exec(entry) ?? []
    return email ? formatAddress({ name: squashWhitespace(name), email }) : entry
  })
  return people.filter((entry) => entry !== '').join(', ')
}

/** Who is in the field already, by address. */
export function takenAddresses(field: string): ReadonlySet<string> {
  return new Set(parseAddressList(field).addresses.map(({ email }) => emailKey(email)))
}
