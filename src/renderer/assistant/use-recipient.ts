import { sameEmail } from '../../shared/email-address.ts'
import { ownAddressesFor, replyRecipients } from '../composer/recipients/reply-recipients.ts'
import { displayName, formatAddress } from '../kit/people.ts'
import { useApp } from '../state/app.ts'
import type { MailRef } from '../store/assistant-chat.ts'
import { db } from '../store/database.ts'
import { useLiveQuery } from '../store/use-live-query.ts'

/** Whom the composer will address where a reply's draft names nobody: not always the sender, who can ask for that. */
export function useRecipient(answered: MailRef | undefined): string | undefined {
  const id = answered?.mailId
  const row = useLiveQuery(`row ${id}`, async () => (id === undefined ? undefined : db.messages.get(id)))
  const accounts = useApp(({ accounts }) => accounts)
  if (!answered) return undefined
  const { from } = answered
  if (!row) return displayName(from)
  const { to } = replyRecipients(row, ownAddressesFor(row, accounts), false)
  return to.map((each) => (sameEmail(each.email, from.email) ? displayName(from) : formatAddress(each))).join(', ')
}
