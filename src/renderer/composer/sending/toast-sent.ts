import type { SendResult } from '../../../bridge/mail.ts'
import { useUi } from '../../state/ui.ts'

/**
 * Tells that a message has left, however it was sent. A server may take it for some recipients and refuse
 * others; then the user has to learn whom it won't reach.
 */
export function toastSent(message: string, { rejected }: Pick<SendResult, 'rejected'>): void {
  const { pushToast } = useUi.getState()
  if (rejected.length === 0) pushToast({ message })
  else pushToast({ message: `Not delivered to ${rejected.join(', ')}: the mail server refused them.`, tone: 'error' })
}
