import type { MailMessage } from '../../shared/mail-message.ts'
import { useApp } from '../state/app.ts'
import { hasOthersToReplyTo, ownAddressesFor } from './recipients/reply-recipients.ts'

/** Whether "Reply all" would reach more people than "Reply". */
export function useCanReplyAll(mail: MailMessage | null | undefined): boolean {
  const accounts = useApp(({ accounts }) => accounts)
  return Boolean(mail && hasOthersToReplyTo(mail, ownAddressesFor(mail, accounts)))
}
