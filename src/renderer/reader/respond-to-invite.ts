import type { RsvpStatus } from '../../bridge/mail.ts'
import type { MailMessage } from '../../shared/mail-message.ts'
import { settleRsvpTodos } from '../insights/meeting-todos.ts'
import { confirmAction } from '../kit/confirm.tsx'
import { firstName } from '../kit/people.ts'
import { accountToAnswerFrom, useApp } from '../state/app.ts'
import { getBridge } from '../state/bridge.ts'
import { toastError } from '../state/toast-error.ts'
import { useUi } from '../state/ui.ts'
import { db } from '../store/database.ts'
import { patchMessage } from '../store/patch-messages.ts'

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

/** Answers an invitation. Only what was sent is stored as the answer: the program may end in the middle. */
export async function respondToInvite(mail: MailMessage, status: RsvpStatus): Promise<void> {
  const { id, accountId, calendar, gmailThreadId } = mail
  const account = accountToAnswerFrom(mail, useApp.getState().accounts)
  if (!calendar || !account) return
  try {
    await getBridge().mail.respondToInvite({
      ...{ accountId: account.id, mailId: id, status, invite: calendar },
      attendee: { name: account.displayName, email: account.email },
      ...(gmailThreadId !== undefined && account.id === accountId && { gmailThreadId })
    })
  } catch (error) {
    toastError(error, 'Could not send your response.')
    return
  }
  const answered = { ...calendar, status }
  const row = await patchMessage(db, id, { calendar: answered })
  // Filed away meanwhile, it takes the answer along.
  if (!row) await db.heldMoves.filter((held) => held.id === id).modify({ 'row.calendar': answered })
  const organizer = calendar.organizer?.name?.trim() && firstName(calendar.organizer)
  useUi.getState().pushToast({ message: ANSWERED[status] + (organizer ? ` · ${organizer} notified` : '') })
  await settleRsvpTodos(id, status).catch((error: unknown) => console.error('[reader]', error))
}

function domainOf(address: string): string {
  return address.slice(address.lastIndexOf('@') + 1).toLowerCase()
}
