/*
 * Drafts a reply by rules, without a model. After a short wait the mail is judged by its category
 * and by whether it asks something, which gives the need and the reason; only then is a draft put
 * together from a fixed sentence, the subject and the sign-off for the tone.
 */
import type { ReplyDraftRequest, ReplyDraftResult } from '../../bridge/ai.ts'
import { categorize } from '../../shared/categorize.ts'
import { htmlToText } from '../../shared/html-to-text.ts'
import { firstName } from '../kit/people.ts'
import { wait } from './demo-member.ts'
import { DEMO_COLLEAGUE, firstWord } from './people.ts'

export async function demoDraftReply(request: ReplyDraftRequest): Promise<ReplyDraftResult> {
  await wait()
  return demoReply(request)
}

const DEMO_REPLY_TO_COLLEAGUE =
  'Thanks for the test pass; of the two follow-ups, let’s go with [the first or the second].'

const SIGN_OFFS: Readonly<Record<ReplyDraftRequest['tone'], string>> = {
  auto: 'Best',
  friendly: 'Best',
  professional: 'Best regards',
  formal: 'Best regards',
  casual: 'Cheers'
}

/** A person's question needs a reply, their other mail may get one, and a machine's gets none. */
function demoReply({ mail, tone, optional, force, userName }: ReplyDraftRequest): ReplyDraftResult {
  const { from, subject, text, html = '' } = mail
  const sender = firstName(from)
  const person = categorize({ from, subject, hasListUnsubscribe: false, hasCalendarInvite: false }) === 'important'
  // A question mark anywhere counts, the full-width one too. HTML is read only when the text is
  // missing, so an empty text isn't replaced by it.
  const asks = /[?？]/.test(text ?? htmlToText(html))
  const need = !person ? 'none' : asks ? 'needed' : 'optional'
  // Force gets a draft even for automated mail, while the need still says none.
  if (need === 'none' && !force) return { need, reason: 'This is an automated message that nobody answers.', draft: '' }
  const reason = asks
    ? `${sender} asks a question and is waiting for your answer.`
    : `${sender} sent an update; a short thank-you would be polite.`
  // An optional reply is drafted only when the caller wants it, through either optional or force.
  if (need === 'optional' && !optional && !force) return { need, reason, draft: '' }

  const answer =
    from.email === DEMO_COLLEAGUE.email
      ? DEMO_REPLY_TO_COLLEAGUE
      : `Thanks for your email about “${subject}”. [your answer]`
  const body = asks ? answer : `Thanks for the update on “${subject}”. I appreciate it.`
  return { need, reason, draft: `Hi ${sender},\n\n${body}\n\n${SIGN_OFFS[tone]},\n${firstWord(userName)}` }
}
