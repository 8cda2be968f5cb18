import { domainToASCII } from 'node:url'
import type { AddressObject, EmailAddress } from 'mailparser'
import type { MailAddress } from '../../../shared/email-address.ts'

/** Every address of a header, those inside groups included. */
export function mailAddresses(header: AddressObject | readonly AddressObject[] | undefined): MailAddress[] {
  return [header ?? []].flat().flatMap(({ value }) => value.flatMap(membersOf))
}

function membersOf({ name, address, group }: EmailAddress): MailAddress[] {
  if (group) return group.flatMap(membersOf)
  const email = withAsciiDomain(address?.trim() ?? '')
  if (email === '') return []
  const trimmed = name.trim()
  return [{ ...(trimmed && { name: trimmed }), email }]
}

/** The parser shows `xn--…` domains in their own script. Mail is sent to the ASCII form, and it can't deceive. */
function withAsciiDomain(address: string): string {
  const domain = address.slice(address.lastIndexOf('@') + 1)
  if (/^[\u0000-\u007f]*$/.test(domain)) return address
  return address.slice(0, -domain.length) + (domainToASCII(domain) || domain)
}
