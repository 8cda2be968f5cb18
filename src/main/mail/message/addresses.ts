import { domainToASCII } from 'node:url'
import type { AddressObject, EmailAddress } from 'mailparser'
import type { MailAddress } from '../../../shared/email-address.ts'
import { headerText } from './header-text.ts'

/** As much of a name as can be sent back in an answer. */
const MAX_NAME_CHARS = 500

/** What is longer is no address: a cut one might be somebody else's. */
const MAX_ADDRESS_CHARS = 998

/** Every address of a header, those inside groups included. */
export function mailAddresses(header: AddressObject | readonly AddressObject[] | undefined): MailAddress[] {
  return [header ?? []].flat().flatMap(({ value }) => value.flatMap(membersOf))
}

function membersOf({ name, address, group }: EmailAddress): MailAddress[] {
  if (group) return group.flatMap(membersOf)
  const email = withAsciiDomain(address?.trim() ?? '')
  if (email === '' || email.length > MAX_ADDRESS_CHARS) return []
  const shown = headerText(name, MAX_NAME_CHARS)
  return [{ ...(shown && { name: shown }), email }]
}

/** The parser shows `xn--…` domains in their own script. Mail is sent to the ASCII form, and it can't deceive. */
function withAsciiDomain(address: string): string {
  const domain = address.slice(address.lastIndexOf('@') + 1)
  if (/^[\u0000-\u007f]*$/.test(domain)) return address
  return address.slice(0, -domain.length) + (domainToASCII(domain) || domain)
}
