import type { MailMessage } from '../../shared/mail-message.ts'
import { confirmAction } from '../kit/confirm.tsx'
import { isInSent } from '../mailbox/folders.ts'
import { accountById, accountToAnswerFrom, isSamePerson, useApp } from '../state/app.ts'
import { useUi } from '../state/ui.ts'
import { db } from '../store/database.ts'
import type { MessageRow } from '../store/message-row.ts'
import type { ComposeDraft, ComposeMode } from './compose-draft.ts'
import { isSending, useCompose } from './compose-store.ts'
import { createDraft, createForward, createReply, isUntouchedReply } from './create-draft.ts'
import { storeDraft } from './draft-persistence.ts'
import { recoverableDraft } from './saved-drafts.ts'
import { openWhenFree } from './waiting-drafts.ts'
import { cancelAiDraft } from './writing/cancel-ai-draft.ts'

interface ComposerOptions {
  /** Answer everyone whom the mail names. */
  readonly all?: boolean
  /** In whose conversation the mail shows. */
  readonly openMail?: MessageRow | undefined
}

/**
 * Opens a draft and answers whether it did: the user may keep the one being written. A mail that is answered or
 * forwarded must come with its body. A new letter only leaves from the mailbox that an answer to the mail would.
 */
export async function openComposer(
  mode: ComposeMode,
  mail?: MailMessage,
  { all = false, openMail }: ComposerOptions = {}
): Promise<boolean> {
  const { draft } = useCompose.getState()
  const replies = { accounts: useApp.getState().accounts, all }
  // A double click on "Reply" asks for one reply.
  if (draft && !isSending({ draft }) && mail && mode === 'reply' && isUntouchedReply(draft, mail, replies)) {
    showComposer()
    return true
  }
  if (!(await confirmDiscardCurrent())) return false
  const { accounts } = useApp.getState()
  const accountId = mail ? accountFor(mail, openMail) : accountInView()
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

/** Shows the open draft, which may have been folded away. */
export function showComposer(): void {
  useCompose.getState().setLayout('docked')
  useUi.getState().setAssistantOpen(false)
}

/** Shows the draft in place of any other, without asking. */
export function openDraft(draft: ComposeDraft): void {
  cancelAiDraft()
  useCompose.getState().open(draft)
  useUi.getState().setAssistantOpen(false)
}

/** Closes the draft without asking. What was written can be had back for a moment: the bin stands beside other buttons. */
export function discardComposer(): void {
  if (isSending(useCompose.getState())) return
  const state = useCompose.getState()
  // The user's own words, also while the AI is writing over them.
  const draft = recoverableDraft(state)
  cancelAiDraft()
  state.close()
  if (!draft || (draft.text.trim() === '' && state.draft?.text.trim() === '' && !hasPickedFiles(draft))) return
  const run = () => {
    storeDraft(draft)
    if (useCompose.getState().draft) {
      useUi.getState().pushToast({ message: 'Draft restored. It opens when you close this one.' })
    }
    openWhenFree(draft)
  }
  useUi.getState().pushToast({ message: 'Draft discarded', action: { label: 'Undo', run } })
}

function accountInView(): string | undefined {
  const { view } = useUi.getState()
  return 'accountId' in view ? view.accountId : undefined
}

/** What was sent from here, be it under an alias, is followed up from here; what somebody else has sent is answered. */
function accountFor(mail: MailMessage, openMail: MailMessage = mail): string | undefined {
  const { accounts } = useApp.getState()
  const [writer, reader] = [mail, openMail].map(({ accountId }) => accountById(accounts, accountId))
  const read = isInSent(mail) && !isSamePerson(writer, reader) ? openMail : mail
  return isInSent(read) ? read.accountId : accountToAnswerFrom(read, accounts)?.id
}

/** The composer chose the recipients itself, of a reply or of one to all. */
function isUnwrittenReply(draft: ComposeDraft, mail: MessageRow): boolean {
  const { accounts } = useApp.getState()
  const { ai, instruction } = useCompose.getState()
  const begun = draft.bcc.trim() !== '' || instruction.trim() !== '' || ai.status === 'streaming'
  return !begun && [true, false].some((all) => isUntouchedReply(draft, mail, { accounts, all }))
}

function isEmpty(draft: ComposeDraft): boolean {
  return draft.text.trim() === '' && draft.to.trim() === '' && !hasPickedFiles(draft)
}

function hasPickedFiles({ attachments }: ComposeDraft): boolean {
  return attachments.some(({ kind }) => kind === 'file')
}
