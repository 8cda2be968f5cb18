import type { CalendarInvite } from '../../shared/mail-message.ts'
import { wholeWord } from '../../shared/mail-words.ts'
import { isLaterNews, type MeetingMail } from '../mailbox/meeting-news.ts'
import { db } from '../store/database.ts'
import { ignoreTodo, suggestTodosDone } from './todos.ts'

/** In the languages that to-dos are written in. */
const ANSWERING = [
  'accept|rsvp|respond|reply|confirm',
  'aceptar|responder|contestar|confirmar',
  'accepter|répondre|confirmer',
  'annehmen|zusagen|(?:be)?antworten|bestätigen',
  '接受|回复|回覆|答复|答覆|确认|確認',
  '承諾|承認|返信|返答|回答',
  '수락|회신|답장|응답|확인'
]
const ABOUT_ANSWERING = new RegExp(wholeWord(ANSWERING.join('|')), 'iu')

/**
 * Nobody plans an answer that they have given. Where they had planned it already, accepting has probably done it; the
 * user has the last word.
 */
export async function settleRsvpTodos(mailId: string, answer: CalendarInvite['status']): Promise<void> {
  const todos = await db.todos.where('mailId').equals(mailId).toArray()
  const ids = todos.filter(({ title }) => ABOUT_ANSWERING.test(title)).map(({ id }) => id)
  await ignoreTodo(ids)
  if (answer === 'accepted') await suggestTodosDone(ids)
}

/** Or the calendar would send the user to a meeting that this mail has cancelled or moved. */
export async function suggestOutdatedTodosDone(news: MeetingMail): Promise<void> {
  const todos = await db.todos.toArray()
  const mails = await db.messages.bulkGet(todos.map(({ mailId = '' }) => mailId))
  const isOutdated = (mail: MeetingMail) =>
    isLaterNews(news, mail) && (news.calendar?.method === 'CANCEL' || news.calendar?.start !== mail.calendar?.start)
  const outdated = todos.filter((_, index) => mails[index] && isOutdated(mails[index]))
  await suggestTodosDone(outdated.map(({ id }) => id))
}
