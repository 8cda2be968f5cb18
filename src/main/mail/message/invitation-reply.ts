import type { RsvpStatus } from '../../../bridge/mail.ts'
import { buildIcsReply } from '../../../shared/calendar/invite-reply.ts'
import type { MailAddress } from '../../../shared/email-address.ts'
import type { CalendarInvite } from '../../../shared/mail-message.ts'
import { UserFacingError } from '../../../shared/user-facing-error.ts'
import type { OutgoingMessage } from './compose.ts'

export const NOT_AN_INVITATION_MESSAGE = 'Only meeting invitations can be answered.'

const MAX_REPLY_TITLE_CHARS = 120

const REPLY_SUBJECT: Readonly<Record<RsvpStatus, string>> = {
  accepted: 'Accepted',
  tentative: 'Tentative',
  declined: 'Declined'
}
const REPLY_VERB: Readonly<Record<RsvpStatus, string>> = {
  accepted: 'accepted',
  tentative: 'tentatively accepted',
  declined: 'declined'
}

/** The mail that tells the organizer how the user has answered. */
export function invitationReply(
  invite: CalendarInvite,
  status: RsvpStatus,
  attendee: MailAddress,
  now: number
): OutgoingMessage {
  if (invite.method.trim().toUpperCase() !== 'REQUEST') throw new UserFacingError(NOT_AN_INVITATION_MESSAGE)
  if (!invite.organizer?.email) throw new UserFacingError('This invitation has no organizer to reply to.')
  const who = attendee.name?.trim() || attendee.email
  const title = replySafeTitle(invite.title)
  return {
    to: [invite.organizer],
    cc: [],
    bcc: [],
    subject: `${REPLY_SUBJECT[status]}: ${title}`,
    text: `${who} has ${REPLY_VERB[status]} this invitation: ${title}`,
    calendar: { method: 'REPLY', content: buildIcsReply({ ...invite, title }, attendee, status, now) }
  }
}

/** A stranger chose the title. It must not make the user send links in their own name. */
function replySafeTitle(title: string): string {
  const words = title
    .replace(/\b(?:https?:\/\/|www\.)\S*/gi, ' ')
    .replace(/\s+/g, ' ')
    .trim()
  const characters = Array.from(words)
  if (characters.length <= MAX_REPLY_TITLE_CHARS) return words || 'Invitation'
  return `${characters
    .slice(0, MAX_REPLY_TITLE_CHARS - 1)
    .join('')
    .trimEnd()}…`
}
