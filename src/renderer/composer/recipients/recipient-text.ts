import type { MailAddress } from '../../../shared/email-address.ts'
import { emailKey } from '../../../shared/email-address.ts'
import { squashWhitespace } from '../../../shared/text.ts'
import { formatAddress, parseAddressList, splitAddresses } from '../../kit/people.ts'
import { isTypedAs } from './contacts.ts'

/** The address being typed: all after the last comma or semicolon that isn't part of a quoted name. */
export function recipientToken(field: string): { readonly start: number; readonly text: string } {
  // With a letter behind it, even one that isn't begun yet is an address of its own.
  const last = splitAddresses(`${field}.`).at(-1) ?? ''
  return { start: field.length + 1 - last.length, text: last.slice(0, -1).trim() }
}

/** Puts a contact in the place of the address being typed, ready for the next one. */
export function withSuggestion(field: string, address: MailAddress): string {
  const { start, text } = recipientToken(field)
  const before = recipientToken(field.slice(0, start).replace(/,\s*$/, ''))
  return `${field.slice(0, isTypedAs(address, before.text, text) ? before.start : start)}${formatAddress(address)}, `
}

/** A person as other programs copy them: "Lee, Ann <ann@…>". */
const COPIED_PERSON = /^([^"@<]*)<([^\s<>]+@[^\s<>]+)>?$/

/** A copied list as the field needs it: in one line, with quotes around names that have a comma. */
export function pastedRecipients(text: string): string {
  const entries = text.split(/[;\r\n]+/).map(pastedEntry)
  return entries.filter((entry) => entry !== '').join(', ')
}

/** Of a spreadsheet's row, its addresses; one that stands alone with the cells before it, which name its owner. */
function pastedEntry(entry: string): string {
  const cells = entry.split('\t').flatMap((cell) => cell.trim() || [])
  const addresses = cells.filter((cell) => cell.includes('@'))
  if (addresses.length > 1) return addresses.map(pastedEntry).join(', ')
  // One that is mistyped stands last, too, and counts once it is corrected in its place.
  const cell = addresses[0] ?? cells.at(-1) ?? ''
  const [, name = '', email] = COPIED_PERSON.exec(cell) ?? []
  if (email) return formatAddress({ name: squashWhitespace(name), email })
  const at = cells.lastIndexOf(cell)
  const names = at > 0 ? cells.slice(0, at) : cells.slice(1, 2)
  // A cell may hold the addresses of both parents.
  return names.length === 0 || cell.includes(',')
    ? cell
    : formatAddress({ name: squashWhitespace(names.join(' ')), email: cell })
}

/** Who is in the field already, by address. */
export function takenAddresses(field: string): ReadonlySet<string> {
  return new Set(parseAddressList(field).addresses.map(({ email }) => emailKey(email)))
}
