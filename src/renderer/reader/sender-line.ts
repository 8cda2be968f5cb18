import type { MailAddress } from '../../shared/email-address.ts'
import { senderName } from '../kit/people.ts'

/** These tell where someone has a mailbox, not whom they write for. */
const PROVIDERS = new Set(['gmail', 'outlook', 'hotmail', 'yahoo', 'icloud', 'qq', '163', 'me'])
/** Under a country these are no names of their own, as in "co.uk". */
const COUNTRY_SECTIONS = new Set('ac co com edu go gob gouv gov ne net or org'.split(' '))
/** So many letters of a name are in sight in the narrowest reader. */
const LETTERS_IN_SIGHT = 30

/** Who wrote a mail, with the organisation that their address tells of. */
export function senderLine({ from }: { readonly from: MailAddress }): { name: string; after: string } {
  const name = senderName(from)
  const organization = organizationOf(from.email)
  const named = name.slice(0, LETTERS_IN_SIGHT).toLowerCase().includes(organization.toLowerCase())
  return { name, after: named ? '' : ` · ${organization}` }
}

function organizationOf(email: string): string {
  const at = email.lastIndexOf('@')
  const labels =
    at === -1
      ? []
      : email
          .slice(at + 1)
          .toLowerCase()
          .split('.')
  const [country = '', section = ''] = labels.toReversed()
  const isSection = country.length === 2 && COUNTRY_SECTIONS.has(section)
  const place = isSection ? -3 : -2
  const word = labels.at(place) ?? ''
  if (labels.length < 2 || PROVIDERS.has(word)) return ''
  // Letters of other alphabets, which may look like those of another name.
  if (word.startsWith('xn--')) return labels.slice(place).join('.')
  return word.replaceAll('-', ' ').replace(/[\p{L}\p{N}_]+/gu, (part) => part.charAt(0).toUpperCase() + part.slice(1))
}
