import type { SendResult } from '../../../bridge/mail.ts'
import { serverSaid } from '../../../shared/server-said.ts'
import { useUi } from '../../state/ui.ts'

/**
 * Tells that a message has left, however it was sent. A server may take it for some recipients and refuse
 * others; then the user has to learn whom it won't reach.
 */
export function toastSent(message: string, { rejected, refusal }: Pick<SendResult, 'rejected' | 'refusal'>): void {
  const { pushToast } = useUi.getState()
  if (rejected.length === 0) pushToast({ message })
  else {
    const failure = `Not delivered to ${rejected.join(', ')}: the mail server refused them.${serverSaid(refusal)}`
    pushToast({ message: failure, tone: 'error', stays: true })
  }
}
