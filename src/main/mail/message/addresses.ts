import type { AddressObject, EmailAddress } from 'mailparser'
import { type MailAddress, withAsciiDomain } from '../../../shared/email-address.ts'
import { headerText } from './header-text.ts'

/** As much of a name as can be sent back in an answer. */
const MAX_NAME_CHARS = 500

/** What is longer is no address: a cut one might be somebody else's. */
const MAX_ADDRESS_CHARS = 998

/** Every address of a header, those inside groups included. */
export function mailAddresses(header: AddressObject | readonly AddressObject[] | undefined): MailAddress[] {
  return [header ?? []].flat().flatMap(({ value }) => value.flatMap(membersOf))
}

/** The same for "From", where mail servers name themselves without an address: "MAILER-DAEMON". */
export function senders(header: AddressObject | undefined): MailAddress[] {
  const addresses = mailAddresses(header)
  const name = headerText(header?.value[0]?.name ?? '', MAX_NAME_CHARS)
  return addresses.length === 0 && name !== '' ? [{ name, email: '' }] : addresses
}

function membersOf({ name, address, group }: EmailAddress): MailAddress[] {
  if (group) return group.flatMap(membersOf)
  // The parser shows `xn--…` domains in their own script.
  const email = withAsciiDomain(address?.trim() ?? '')
  if (email === '' || email.length > MAX_ADDRESS_CHARS) return []
  // Some programs put quotation marks of their own around names.
  const shown = headerText(name, MAX_NAME_CHARS).replace(/^(['"])(.+)\1$/, '$2')
  return [{ ...(shown && { name: shown }), email }]
}
