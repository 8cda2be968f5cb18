import type { DraftEvent, DraftRequest } from '../../../bridge/ai.ts'
import { hasAiAccess } from '../../insights/ai-access.ts'
import { handleAiQuotaError } from '../../insights/ai-quota.ts'
import { mailForAi, userForAi } from '../../insights/mail-for-ai.ts'
import { mailText } from '../../mailbox/lookup/mail-text.ts'
import { useApp } from '../../state/app.ts'
import { getBridge } from '../../state/bridge.ts'
import { errorMessage } from '../../state/error-message.ts'
import { newId } from '../../state/new-id.ts'
import { toastError } from '../../state/toast-error.ts'
import { useUi } from '../../state/ui.ts'
import { db } from '../../store/database.ts'
import type { StoredMessage } from '../../store/message-row.ts'
import { getFullMessage } from '../../store/messages.ts'
import type { ComposeDraft } from '../compose-draft.ts'
import { isSending, useCompose } from '../compose-store.ts'
import { loadSignatures } from '../signatures.ts'
import { beginAiRun, failAiRun, finishAiRun, growAiRun, isAiRun } from './ai-run.ts'
import { cancelAiDraft } from './cancel-ai-draft.ts'

const DRAFT_FAILED = 'AI draft failed.'

interface AiDraftOptions {
  /** Is called once the run is really going to start, which may be after a sign-in. */
  readonly onStart?: () => void
}

/** The drafts whose run waits for the mail they answer. A second run would go on unseen, and cost quota. */
const starting = new Set<string>()

/** Has the AI write the open draft's body, or improve it where the user has begun. */
export async function startAiDraft(instruction: string, options: AiDraftOptions = {}): Promise<void> {
  const { draft } = useCompose.getState()
  if (!draft || isSending({ draft }) || starting.has(draft.id)) return
  if (needsAiSignIn()) {
    useUi.getState().openAiSignIn(() => {
      if (isWritable(draft.id)) void startAiDraft(instruction, options)
    })
    return
  }
  options.onStart?.()
  cancelAiDraft()
  starting.add(draft.id)
  try {
    const mail = draft.sourceMailId === undefined ? undefined : await getFullMessage(db, draft.sourceMailId)
    const { [draft.accountId]: signature = '' } = await loadSignatures()
    if (!isWritable(draft.id)) return
    // A mail on its way to another folder is stored nowhere, but the draft quotes it.
    const original = mail ?? draft.quoted
    // A signature alone is nothing that could be improved.
    if (withoutSpaces(draft.text) !== withoutSpaces(signature)) run(draftRequest(draft, instruction, original))
    else run(draftRequest({ ...draft, text: '' }, instruction, original), signature.trim())
  } catch (error) {
    toastError(error, DRAFT_FAILED)
  } finally {
    starting.delete(draft.id)
  }
}

export function listenForDraftEvents(): () => void {
  return getBridge().ai.onDraftEvent(handleDraftEvent)
}

function handleDraftEvent(event: DraftEvent): void {
  if (!isAiRun(event.requestId)) return
  if (event.type === 'error') fail(new Error(event.message))
  else if (event.type === 'done') finishAiRun(event.text)
  else growAiRun(event.text)
}

/** While the account is still being loaded, the main process knows best. */
function needsAiSignIn(): boolean {
  const { ai } = useApp.getState()
  return ai !== null && !hasAiAccess(ai)
}

function isWritable(draftId: string): boolean {
  const state = useCompose.getState()
  return state.draft?.id === draftId && !isSending(state)
}

type OriginalMail = Pick<StoredMessage, 'subject' | 'from' | 'date' | 'html' | 'text'>

function draftRequest(draft: ComposeDraft, instruction: string, mail: OriginalMail | undefined): DraftRequest {
  const hasText = draft.text.trim() !== ''
  return {
    requestId: newId('draft'),
    mode: hasText ? 'rewrite' : draft.mode,
    instruction,
    style: draft.style,
    language: draft.language,
    ...(mail && { original: originalOf(mail) }),
    ...(hasText && { currentDraft: draft.text }),
    userName: userForAi(draft.accountId).userName
  }
}

function originalOf(mail: OriginalMail): NonNullable<DraftRequest['original']> {
  const { subject, from, date, to: _, ...body } = mailForAi({ ...mail, to: [] })
  return { subject, from, date, text: mailText(body) }
}

function withoutSpaces(text: string): string {
  return text.replace(/\s+/g, '')
}

function run(request: DraftRequest, signature = ''): void {
  // First: an event may come before the call resolves.
  beginAiRun(request.requestId, { told: request.instruction, signature })
  getBridge()
    .ai.startDraft(request)
    .catch((error: unknown) => {
      if (isAiRun(request.requestId)) fail(error)
    })
}

function fail(error: unknown): void {
  failAiRun(errorMessage(error, DRAFT_FAILED))
  if (!handleAiQuotaError(error, 'draft')) toastError(error, DRAFT_FAILED)
}
