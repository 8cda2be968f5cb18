import type { MailMessage } from '../../shared/mail-message.ts'
import { confirmAction } from '../kit/confirm.tsx'
import { useApp } from '../state/app.ts'
import { useUi } from '../state/ui.ts'
import { db } from '../store/database.ts'
import type { MessageRow } from '../store/message-row.ts'
import type { ComposeDraft, ComposeMode } from './compose-draft.ts'
import { isSending, useCompose } from './compose-store.ts'
import { createDraft, createForward, createReply, isUntouchedReply } from './create-draft.ts'
import { cancelAiDraft } from './writing/cancel-ai-draft.ts'

interface ComposerOptions {
  /** Answer everyone whom the mail names. */
  readonly all?: boolean
}

/** Opens a draft and answers whether it did: the user may keep the one being written. The mail must come with its body. */
export async function openComposer(
  mode: ComposeMode,
  mail?: MailMessage,
  { all = false }: ComposerOptions = {}
): Promise<boolean> {
  const { draft, setLayout } = useCompose.getState()
  const replies = { accounts: useApp.getState().accounts, all }
  // A double click on "Reply" asks for one reply.
  if (draft && !isSending({ draft }) && mail && mode === 'reply' && isUntouchedReply(draft, mail, replies)) {
    setLayout('docked')
    useUi.getState().setAssistantOpen(false)
    return true
  }
  if (!(await confirmDiscardCurrent())) return false
  const { accounts } = useApp.getState()
  const accountId = mail?.accountId ?? accountInView()
  const account = accounts.find(({ id }) => id === accountId) ?? accounts[0]
  if (!account) {
    useUi.getState().pushToast({ message: 'Add an email account first.', tone: 'error' })
    useUi.getState().openSettings('accounts')
    return false
  }
  if (!mail || mode === 'new') openDraft(createDraft(account.id))
  else if (mode === 'forward') openDraft(createForward(account.id, mail))
  else openDraft(createReply(account.id, mail, { accounts, all }))
  return true
}

/** Whether the open draft may make way for another. */
export async function confirmDiscardCurrent(): Promise<boolean> {
  const answeredId = useCompose.getState().draft?.sourceMailId
  const answered = answeredId === undefined ? undefined : await db.messages.get(answeredId)
  // Only now, as the user may have typed meanwhile.
  const { draft } = useCompose.getState()
  if (!draft || isEmpty(draft) || isSending({ draft }) || (answered && isUnwrittenReply(draft, answered))) return true
  if (!(await confirmAction('Discard the message you are writing?', 'Discard'))) return false
  // The answer was about this draft; another may have been opened in the meantime.
  const current = useCompose.getState().draft
  return !current || current.id === draft.id || isEmpty(current) || isSending({ draft: current })
}

/** Shows the draft in place of any other, without asking. */
export function openDraft(draft: ComposeDraft): void {
  cancelAiDraft()
  useCompose.getState().open(draft)
  useUi.getState().setAssistantOpen(false)
}

/** Closes the draft for good, without asking. */
export function discardComposer(): void {
  if (isSending(useCompose.getState())) return
  cancelAiDraft()
  useCompose.getState().close()
}

function accountInView(): string | undefined {
  const { view } = useUi.getState()
  return 'accountId' in view ? view.accountId : undefined
}

/** The composer chose the recipients itself, of a reply or of one to all. */
function isUnwrittenReply(draft: ComposeDraft, mail: MessageRow): boolean {
  const { accounts } = useApp.getState()
  const { ai, instruction } = useCompose.getState()
  const begun = draft.bcc.trim() !== '' || instruction.trim() !== '' || ai.status === 'streaming'
  return !begun && [true, false].some((all) => isUntouchedReply(draft, mail, { accounts, all }))
}

function isEmpty({ text, to, attachments }: ComposeDraft): boolean {
  return text.trim() === '' && to.trim() === '' && attachments.every(({ kind }) => kind !== 'file')
}
