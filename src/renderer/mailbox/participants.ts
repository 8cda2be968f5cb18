import type { MailAddress } from '../../shared/email-address.ts'
import { emailKey } from '../../shared/email-address.ts'
import { displayName, firstName } from '../kit/people.ts'

const MAX_NAMES = 3

const plain = ({ email }: MailAddress): string => emailKey(email)

/** Who takes part in a conversation, in the order in which they first wrote. The user's addresses are in lower case. */
export function participantsLabel(senders: readonly MailAddress[], ownAddresses: ReadonlySet<string>): string {
  const people = new Map<string, MailAddress>()
  for (const sender of senders) if (!people.has(plain(sender))) people.set(plain(sender), sender)
  const names = [...people.values()].map((sender) => shortName(sender, ownAddresses, people.size === 1))
  if (names.length <= MAX_NAMES) return names.join(', ')
  return `${names[0]} … ${names.slice(-2).join(', ')}`
}

export function shortName(address: MailAddress, ownAddresses: ReadonlySet<string>, alone: boolean): string {
  if (ownAddresses.has(plain(address))) return 'me'
  return alone ? displayName(address) : firstName(address)
}
