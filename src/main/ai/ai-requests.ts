import { IPC } from '../../bridge/channels.ts'
import { NO_ARGUMENTS } from '../requests/arguments.ts'
import type { TrustedIpc } from '../shell/trusted-ipc.ts'
import { ACCOUNT_PAYLOADS } from './account/account-payloads.ts'
import type { AiService } from './ai-service.ts'
import { register } from './register-request.ts'
import { serviceDigest } from './tasks/digest.ts'
import { heuristicDigest } from './tasks/offline-digest.ts'
import { draftReply } from './tasks/reply.ts'
import { TASK_PAYLOADS } from './tasks/task-payloads.ts'

export function registerAiIpc(ipc: TrustedIpc, ai: AiService): void {
  register(ipc, IPC.aiGetAccount, NO_ARGUMENTS, () => ai.getAccount())
  register(ipc, IPC.aiSetOwnKey, ACCOUNT_PAYLOADS.setOwnKey, ([input]) => ai.setOwnKey(input))
  register(ipc, IPC.aiRemoveOwnKey, NO_ARGUMENTS, () => ai.removeOwnKey())

  register(ipc, IPC.aiDigest, TASK_PAYLOADS.digest, ([request]) =>
    ai.inBackground(
      request,
      (client) => serviceDigest(client, request),
      () => heuristicDigest(request)
    )
  )
  register(ipc, IPC.aiDraftReply, TASK_PAYLOADS.draftReply, ([request]) => draftReply(ai, request))
  register(ipc, IPC.aiCancelDraft, TASK_PAYLOADS.cancelDraft, ([id]) => ai.drafts.cancel(id))
  register(ipc, IPC.aiCancelAssistant, TASK_PAYLOADS.cancelAssistant, ([id]) => ai.assistantRuns.cancel(id))
}
