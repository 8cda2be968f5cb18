import { useCompose } from '../composer/compose-store.ts'
import { openComposer } from '../composer/open-composer.ts'
import { cancelAiDraft } from '../composer/writing/cancel-ai-draft.ts'
import { textToHtml } from '../kit/html-text.ts'
import { formatAddress, parseAddressList } from '../kit/people.ts'
import { useApp } from '../state/app.ts'
import { useUi } from '../state/ui.ts'
import { findMessage } from '../sync/mail-underway.ts'
import { chatBefore } from './answer-context.ts'
import { answerParts } from './answer-parts.ts'
import { useAssistant } from './assistant-store.ts'
import { attachmentsOf } from './chat.ts'

const GONE_REPLY_MESSAGE = 'The email this draft answers is no longer in your mailbox, so it opens as a new message.'

/** Opens a draft of an answer in the composer, unless the user keeps what they are writing there. */
export async function composeFromDraft(turnId: string, partIndex: number): Promise<void> {
  const { chat } = useAssistant.getState()
  const part = answerParts(chat, turnId, useApp.getState().accounts)[partIndex]
  if (part?.kind !== 'draft') return
  const { draft, replyTo } = part
  const mail = replyTo && (await findMessage(replyTo.mailId))
  if (!(await openComposer(mail ? 'reply' : 'new', mail))) return
  // An untouched reply is shown again, and may be waiting for the first words of another draft.
  cancelAiDraft()
  if (replyTo && !mail) useUi.getState().pushToast({ message: GONE_REPLY_MESSAGE })

  const [to, cc, bcc] = [draft.to, draft.cc, draft.bcc].map(addressField)
  const attached = attachmentsOf(chatBefore(chat, turnId)).at(-1)
  const account = useApp.getState().accounts.find(({ id }) => id === attached?.accountId)
  const { update, replaceBody } = useCompose.getState()
  // What the draft doesn't name stays as the composer chose it.
  update({
    ...(to && { to }),
    ...(cc && { cc, showCc: true }),
    ...(bcc && { bcc, showBcc: true }),
    ...(!mail && { subject: draft.subject, ...(account && { accountId: account.id }) })
  })
  replaceBody(textToHtml(draft.body), draft.body)
  if (mail) useUi.getState().selectMail(mail.id)
}

function addressField(list: string): string {
  return parseAddressList(list).addresses.map(formatAddress).join(', ')
}
