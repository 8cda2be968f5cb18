import type { RsvpStatus } from '../../bridge/mail.ts'
import type { MailMessage } from '../../shared/mail-message.ts'
import { suggestRsvpTodosDone } from '../insights/meeting-todos.ts'
import { confirmAction } from '../kit/confirm.tsx'
import { firstName } from '../kit/people.ts'
import { accountById, useApp } from '../state/app.ts'
import { getBridge } from '../state/bridge.ts'
import { toastError } from '../state/toast-error.ts'
import { useUi } from '../state/ui.ts'
import { db } from '../store/database.ts'
import { patchMessage, revertPatch } from '../store/patch-messages.ts'

const ANSWERED: Readonly<Record<RsvpStatus, string>> = {
  accepted: 'Accepted',
  tentative: 'Replied maybe',
  declined: 'Declined'
}

/**
 * Asks before an answer goes to someone at another place than the mail came from. The window goes on meanwhile:
 * the caller has to look at its state again.
 */
export async function confirmOrganizer({ from, calendar }: Pick<MailMessage, 'from' | 'calendar'>): Promise<boolean> {
  const organizer = calendar?.organizer?.email
  if (!organizer || domainOf(organizer) === domainOf(from.email)) return true
  return confirmAction(
    `This invite was sent by ${from.email}, but your response will go to ${organizer}. Send it anyway?`
  )
}

/** Answers an invitation. The answer shows at once and is taken back when it can't be sent. */
export async function respondToInvite(mail: MailMessage, status: RsvpStatus): Promise<void> {
  const { id, accountId, calendar, gmailThreadId } = mail
  const account = accountById(useApp.getState().accounts, accountId)
  if (!calendar || !account) return
  const patch = { calendar: { ...calendar, status } }
  const previous = await patchMessage(db, id, patch)
  try {
    await getBridge().mail.respondToInvite({
      ...{ accountId, mailId: id, status, invite: calendar },
      attendee: { name: account.displayName, email: account.email },
      ...(gmailThreadId !== undefined && { gmailThreadId })
    })
  } catch (error) {
    await revertPatch(db, id, patch, previous)
    toastError(error, 'Could not send your response.')
    return
  }
  // The answer is sent; nothing that fails from here on may take it back.
  const organizer = calendar.organizer?.name?.trim() && firstName(calendar.organizer)
  useUi.getState().pushToast({ message: ANSWERED[status] + (organizer ? ` · ${organizer} notified` : '') })
  if (status === 'accepted') await suggestRsvpTodosDone(id).catch((error: unknown) => console.error('[reader]', error))
}

function domainOf(address: string): string {
  return address.slice(address.lastIndexOf('@') + 1).toLowerCase()
}
