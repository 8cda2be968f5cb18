import type { MailAccount } from '../../shared/mail-account.ts'
import { useApp } from '../state/app.ts'
import { useUi } from '../state/ui.ts'
import { db } from '../store/database.ts'
import { findByMessageId } from '../store/messages.ts'
import { accountOfDraft, type ReplyDraft } from '../store/reply-draft.ts'
import type { ComposeDraft } from './compose-draft.ts'
import { useCompose } from './compose-store.ts'
import { createQueuedReply } from './create-draft.ts'
import { confirmDiscardCurrent, openDraft, showComposer } from './open-composer.ts'

/** Opens a reply from the queue for the user to finish. Answers whether it did. */
export async function openReplyDraft(reply: ReplyDraft): Promise<boolean> {
  const account = sendingAccount(reply)
  if (!account) return false
  const mail = await findByMessageId(db, account.id, reply.messageId)
  if (letterOf(reply.id)) showComposer()
  else if (await confirmDiscardCurrent()) openDraft(createQueuedReply(account.id, reply, mail))
  else return false
  if (mail) useUi.getState().selectMail(mail.id)
  return true
}

/** What the user is making of the reply in the composer, folded away or not. */
export function letterOf(replyDraftId: string): ComposeDraft | undefined {
  const { draft } = useCompose.getState()
  return draft?.replyDraftId === replyDraftId ? draft : undefined
}

/** The mailbox that the reply leaves from. Where this device lacks it, the user is told. */
export function sendingAccount(reply: ReplyDraft): MailAccount | undefined {
  const account = accountOfDraft(reply, useApp.getState().accounts)
  const message = `Add ${reply.account} to Pelliwick on this device to send this reply.`
  if (!account) useUi.getState().pushToast({ message, tone: 'error' })
  return account
}
