/*
 * Opens one mail for an agent by its id and gathers its text, people, files, invitation, summary
 * and to-dos into one result. Unknown ids and mails in Spam or Trash are refused before anything
 * more is read. Members with nothing to tell are left out, and the sign-in code is removed last,
 * from the finished result.
 */
import type { AgentToolAnswer, AgentToolRequest } from '../../../bridge/agents.ts'
import { MAX_AGENT_READ_CHARS } from '../../../shared/agents.ts'
import { sameEmail } from '../../../shared/email-address.ts'
import type { CalendarInvite } from '../../../shared/mail-message.ts'
import { squashWhitespace } from '../../../shared/text.ts'
import { formatAddress } from '../../kit/people.ts'
import { visibleAttachments } from '../../kit/visible-attachments.ts'
import { withoutCode } from '../../mailbox/lookup/hide-code.ts'
import { readLabel, subjectOf } from '../../mailbox/lookup/lookup-words.ts'
import { capText, mailText } from '../../mailbox/lookup/mail-text.ts'
import { awaitFolderRoles, isSpamOrTrash } from '../../mailbox/lookup/spam-or-trash.ts'
import { db } from '../../store/database.ts'
import { getFullMessage } from '../../store/messages.ts'
import { isActiveTodo } from '../../store/todo.ts'
import { failed, iso, listed, mailHead, recipients, summaryOf, todoOf } from './result-parts.ts'

export async function readTool(args: AgentToolRequest['arguments']): Promise<AgentToolAnswer> {
  // Anything but a string counts as an empty id, so a wrong type gets the same lookup as a wrong
  // id and trim can't throw.
  const id = typeof args.id === 'string' ? args.id.trim() : ''
  await awaitFolderRoles()
  const mail = await getFullMessage(db, id)
  if (!mail) return failed(`No email has the id ${JSON.stringify(id)}. Use an id from search_mail or list_todos.`)
  if (isSpamOrTrash(mail)) return failed('That email is in Spam or Trash, which Pelliwick doesn’t open for agents.')

  const [insight, todos] = await Promise.all([db.insights.get(id), db.todos.where('mailId').equals(id).toArray()])
  // Kept uncut, because its full length decides on the truncated member below. A text of 30,000
  // characters is told as its first 20,000 with a marker after them.
  const text = mailText(mail)
  const replyTo = (mail.replyTo ?? []).filter(({ email }) => !sameEmail(email, mail.from.email))
  const files = visibleAttachments(mail).map(({ filename, contentType, size }) => ({
    name: filename,
    type: contentType,
    size
  }))
  const result = {
    ...mailHead(mail),
    to: recipients(mail.to),
    ...listed('cc', recipients(mail.cc)),
    ...listed('replyTo', recipients(replyTo)),
    subject: subjectOf(mail),
    unread: !mail.flags.seen,
    starred: mail.flags.flagged,
    answered: mail.flags.answered,
    ...listed('attachments', files),
    ...(mail.calendar && { invitation: invitationOf(mail.calendar) }),
    ...listed('summary', summaryOf(insight)),
    ...listed('todos', todos.filter(isActiveTodo).map(todoOf)),
    text: capText(text, MAX_AGENT_READ_CHARS),
    ...(text.length > MAX_AGENT_READ_CHARS && { truncated: true })
  }
  // The code is looked for in the mail but removed from the whole result, since the summary or a
  // to-do's title may repeat it.
  return { ok: true, label: readLabel(mail), result: withoutCode(result, mail) }
}

/**
 * The method is compared in upper case, so that "cancel" counts as well. The user's own response
 * is told even for a cancelled event.
 */
function invitationOf({ title, start, end, allDay, location, organizer, meetingUrl, method, status }: CalendarInvite) {
  return {
    title: squashWhitespace(title),
    start: iso(start),
    end: iso(end),
    allDay,
    ...(location && { location }),
    ...(organizer && { organizer: formatAddress(organizer) }),
    ...(meetingUrl && { meetingUrl }),
    ...(method.toUpperCase() === 'CANCEL' && { cancelled: true }),
    response: status
  }
}
