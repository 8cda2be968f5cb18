/*
 * Connects the AI channels of the IPC bridge to the code that does the work. Each registration
 * pairs a channel with the payload for its argument list, which is why handlers destructure an
 * array. Most tasks return their result as the reply, while drafts and assistant runs reply at
 * once and report through events.
 */
import { IPC } from '../../bridge/channels.ts'
import { NO_ARGUMENTS } from '../requests/arguments.ts'
import type { TrustedIpc } from '../shell/trusted-ipc.ts'
import { ACCOUNT_PAYLOADS } from './account/account-payloads.ts'
import type { AiService } from './ai-service.ts'
import { eventsTo, register } from './register-request.ts'
import { assist } from './tasks/assistant.ts'
import { digest } from './tasks/digest.ts'
import { discoverLabels } from './tasks/discover-labels.ts'
import { writeDraft } from './tasks/draft.ts'
import { editText, WRITING_SIGN_IN_MESSAGE } from './tasks/edit-text.ts'
import { EXPLAIN_SIGN_IN_MESSAGE, explainText } from './tasks/explain.ts'
import { draftReply } from './tasks/reply.ts'
import { TASK_PAYLOADS } from './tasks/task-payloads.ts'
import { TRANSLATE_SIGN_IN_MESSAGE, translateText } from './tasks/translate.ts'

export function registerAiIpc(ipc: TrustedIpc, ai: AiService): void {
  register(ipc, IPC.aiGetAccount, NO_ARGUMENTS, () => ai.getAccount())
  register(ipc, IPC.aiSetOwnKey, ACCOUNT_PAYLOADS.setOwnKey, ([input]) => ai.setOwnKey(input))
  register(ipc, IPC.aiRemoveOwnKey, NO_ARGUMENTS, () => ai.removeOwnKey())

  // Gets the whole AiService and not just a client, so the choice of how to run is left to the
  // task, as with `draftReply` below.
  register(ipc, IPC.aiDigest, TASK_PAYLOADS.digest, ([request]) => digest(ai, request))
  // The message is what the user reads when there is neither an own key nor a session; otherwise
  // `askedByUser` supplies the client.
  register(ipc, IPC.aiDiscoverLabels, TASK_PAYLOADS.discoverLabels, ([request]) =>
    ai.askedByUser('Sign in to Pelliwick AI to organize your mailbox.', (client) => discoverLabels(client, request))
  )
  register(ipc, IPC.aiDraftReply, TASK_PAYLOADS.draftReply, ([request]) => draftReply(ai, request))
  register(ipc, IPC.aiTranslate, TASK_PAYLOADS.translate, ([request]) =>
    ai.askedByUser(TRANSLATE_SIGN_IN_MESSAGE, (client) => translateText(client, request))
  )
  register(ipc, IPC.aiExplain, TASK_PAYLOADS.explain, ([request]) =>
    ai.askedByUser(EXPLAIN_SIGN_IN_MESSAGE, (client) => explainText(client, request))
  )
  register(ipc, IPC.aiEditText, TASK_PAYLOADS.editText, ([request]) =>
    ai.askedByUser(WRITING_SIGN_IN_MESSAGE, (client) => editText(client, request))
  )
  register(ipc, IPC.aiStartDraft, TASK_PAYLOADS.startDraft, ([request], page) => {
    // The request id ties the run, its cancel callback and the later cancel channel together.
    const emit = eventsTo(page, IPC.aiDraftEvent, () => ai.drafts.cancel(request.requestId))
    // Not awaited: the text arrives through `emit`, and a run that fails ends in an error event.
    void ai.drafts.start(request.requestId, emit, (run) => writeDraft(ai, request, run))
  })
  register(ipc, IPC.aiCancelDraft, TASK_PAYLOADS.cancelDraft, ([id]) => ai.drafts.cancel(id))
  register(ipc, IPC.aiStartAssistant, TASK_PAYLOADS.startAssistant, ([request], page) => {
    // Assistant runs live in their own StreamedRuns, so cancelling here must go to `assistantRuns`
    // and not to `drafts`.
    const emit = eventsTo(page, IPC.aiAssistantEvent, () => ai.assistantRuns.cancel(request.requestId))
    void ai.assistantRuns.start(request.requestId, emit, (run) => assist(ai, request, run))
  })
  register(ipc, IPC.aiCancelAssistant, TASK_PAYLOADS.cancelAssistant, ([id]) => ai.assistantRuns.cancel(id))
}
