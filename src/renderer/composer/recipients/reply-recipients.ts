import type { MailAddress } from '../../../shared/email-address.ts'
import { emailKey } from '../../../shared/email-address.ts'
import type { MailMessage } from '../../../shared/mail-message.ts'

type Addressed = Pick<MailMessage, 'from' | 'to' | 'cc' | 'replyTo'>

export interface Recipients {
  readonly to: readonly MailAddress[]
  readonly cc: readonly MailAddress[]
}

/** What some servers write where the recipients were hidden. */
const NOBODY = 'undisclosed-recipients:;'

/** Whom an answer goes to. The user's own addresses are left out, save for mail they wrote to themselves. */
export function replyRecipients(mail: Addressed, own: readonly string[], all: boolean): Recipients {
  const target = mail.replyTo.length > 0 ? mail.replyTo : [mail.from]
  const ownAddresses = new Set(own.map(emailKey))
  const sentByUser = target.every(({ email }) => ownAddresses.has(emailKey(email)))
  const names = namesByAddress([mail.from, ...mail.to, ...mail.cc, ...mail.replyTo])

  const taken = new Set([...ownAddresses, '', NOBODY])
  const choose = (addresses: readonly MailAddress[]): readonly MailAddress[] =>
    addresses.flatMap((address) => {
      const key = emailKey(address.email)
      if (taken.has(key)) return []
      taken.add(key)
      return [withName(address, names)]
    })

  const to = choose(sentByUser ? mail.to : target)
  const cc = all ? choose([...mail.to, ...mail.cc]) : []
  if (sentByUser && to.length + cc.length === 0) return { to: target.map((each) => withName(each, names)), cc: [] }
  return { to, cc }
}

/** Whether an answer to all would reach anyone whom a plain answer doesn't. */
export function hasOthersToReplyTo(mail: Addressed, own: readonly string[]): boolean {
  const count = ({ to, cc }: Recipients) => to.length + cc.length
  return count(replyRecipients(mail, own, true)) > count(replyRecipients(mail, own, false))
}

/** The first name that any header gives an address. */
function namesByAddress(addresses: readonly MailAddress[]): ReadonlyMap<string, string> {
  const names = new Map<string, string>()
  for (const { name, email } of addresses) {
    const key = emailKey(email)
    if (name?.trim() && !names.has(key)) names.set(key, name)
  }
  return names
}

function withName({ name, email }: MailAddress, names: ReadonlyMap<string, string>): MailAddress {
  const known = name?.trim() ? name : names.get(emailKey(email))
  return known === undefined ? { email: email.trim() } : { name: known, email: email.trim() }
}
