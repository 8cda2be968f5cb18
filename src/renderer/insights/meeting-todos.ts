import { wholeWord } from '../../shared/mail-words.ts'
import { isLaterNews, type MeetingMail } from '../mailbox/meeting-news.ts'
import { db } from '../store/database.ts'
import { isActiveTodo } from '../store/todo.ts'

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

/** An answered invitation has probably done the to-dos that asked for an answer; the user has the last word. */
export function suggestRsvpTodosDone(mailId: string): Promise<void> {
  return suggestDone([mailId], ABOUT_ANSWERING)
}

/** Or the calendar would send the user to a meeting that this mail has cancelled or moved. */
export async function suggestOutdatedTodosDone(news: MeetingMail): Promise<void> {
  const todos = await db.todos.toArray()
  const mails = await db.messages.bulkGet(todos.map(({ mailId = '' }) => mailId))
  const invitations = mails.filter((mail) => mail !== undefined).filter((mail) => isLaterNews(news, mail))
  const isOutdated = ({ calendar }: MeetingMail) =>
    news.calendar?.method === 'CANCEL' || news.calendar?.start !== calendar?.start
  await suggestDone(invitations.filter(isOutdated).map(({ id }) => id))
}

async function suggestDone(mailIds: readonly string[], title = /./): Promise<void> {
  await db.todos
    .where('mailId')
    .anyOf(mailIds)
    .filter((todo) => isActiveTodo(todo) && !todo.done && title.test(todo.title))
    .modify({ suggestedDone: true, updatedAt: Date.now() })
}
