import type { MailAddress } from '../../../shared/email-address.ts'
import { emailKey, sameEmail } from '../../../shared/email-address.ts'
import type { MailAccount } from '../../../shared/mail-account.ts'
import type { MailMessage } from '../../../shared/mail-message.ts'
import { posesAsAnother } from '../../kit/people.ts'
import { isInSent } from '../../mailbox/folders.ts'
import { accountById, isSamePerson } from '../../state/app.ts'

type Addressed = Pick<MailMessage, 'from' | 'to' | 'cc' | 'replyTo' | 'accountId' | 'folder' | 'gmailLabelIds'>

export interface Recipients {
  readonly to: readonly MailAddress[]
  readonly cc: readonly MailAddress[]
}

/** Whoever fills a line with their name is better known by their address. */
const MAX_NAME_CHARS = 40

/** What some servers write where the recipients were hidden. */
const NOBODY = 'undisclosed-recipients:;'

/** Whom an answer goes to. The user's own addresses are left out, save for mail they wrote to themselves. */
export function replyRecipients(mail: Addressed, own: readonly string[], all: boolean): Recipients {
  const target = mail.replyTo.length > 0 ? mail.replyTo : [mail.from]
  // Other programs also send under an alias, of which no account knows.
  const aliases = isInSent(mail) ? target.map(({ email }) => email) : []
  const ownAddresses = new Set([...own, ...aliases].map(emailKey))
  const sentByUser = target.every(({ email }) => ownAddresses.has(emailKey(email)))
  // Mailing lists put the writer's name before their own address: an answer to it would look as if it went to one person.
  const isOwnAddress = target.some(({ email }) => sameEmail(email, mail.from.email))
  const names = namesByAddress([...(isOwnAddress ? [mail.from] : []), ...mail.to, ...mail.cc, ...mail.replyTo])

  const taken = new Set([...ownAddresses, '', NOBODY])
  const choose = (addresses: readonly MailAddress[]): readonly MailAddress[] =>
    addresses.flatMap((address) => {
      const key = emailKey(address.email)
      if (taken.has(key)) return []
      taken.add(key)
      return [withName(address, names)]
    })

  const to = sentByUser ? choose(mail.to) : choose(target).map((each) => withoutForeignName(each, mail.from))
  const cc = all ? choose([...mail.to, ...mail.cc]) : []
  if (sentByUser && to.length + cc.length === 0) return { to: target.map((each) => withName(each, names)), cc: [] }
  return { to, cc }
}

/** The user's own addresses where this mail is answered: a letter from one of two people here is answered to them. */
export function ownAddressesFor(
  { from, accountId }: Pick<MailMessage, 'from' | 'accountId'>,
  accounts: readonly MailAccount[]
): readonly string[] {
  const isFromHere = accounts.some(({ email }) => sameEmail(email, from.email))
  const reader = accountById(accounts, accountId)
  return accounts.filter((each) => !isFromHere || isSamePerson(each, reader)).map(({ email }) => email)
}

/** Whether an answer to all would reach anyone whom a plain answer doesn't. */
export function hasOthersToReplyTo(mail: Addressed, own: readonly string[]): boolean {
  const count = ({ to, cc }: Recipients) => to.length + cc.length
  return count(replyRecipients(mail, own, true)) > count(replyRecipients(mail, own, false))
}

/** The first name that any header gives an address, of those that leave no doubt about it. */
function namesByAddress(addresses: readonly MailAddress[]): ReadonlyMap<string, string> {
  const names = new Map<string, string>()
  for (const address of addresses) {
    const key = emailKey(address.email)
    if (isPlainName(address) && !names.has(key)) names.set(key, address.name)
  }
  return names
}

function withName(address: MailAddress, names: ReadonlyMap<string, string>): MailAddress {
  const email = address.email.trim()
  const name = isPlainName(address) ? address.name : names.get(emailKey(email))
  return name === undefined ? { email } : { name, email }
}

/** A sender who has the answer sent elsewhere has chosen the name that goes with that address, too. */
function withoutForeignName(address: MailAddress, sender: MailAddress): MailAddress {
  return sameEmail(address.email, sender.email) ? address : { email: address.email }
}

function isPlainName(address: MailAddress): address is Required<MailAddress> {
  const name = address.name?.trim() ?? ''
  return name !== '' && name.length <= MAX_NAME_CHARS && !posesAsAnother(address)
}
