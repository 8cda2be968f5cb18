/*
 * Offers `composeReplyNow` as an action for a single mail; it has neither a key nor a handler for
 * many.
 */
import { ReplyDraftIcon } from '../kit/icons.tsx'
import { composeReplyNow } from '../reply-drafts/compose-reply-now.ts'
import type { MailAction } from './mail-action.ts'

export const draftReply: MailAction = {
  label: 'Draft a reply',
  icon: ReplyDraftIcon,
  onMail: composeReplyNow
}
