import { z } from 'zod'
import type { AgentResult, AgentToolAnswer } from '../../bridge/agents.ts'
import { IPC } from '../../bridge/channels.ts'
import { AGENT_CLIENT_KINDS } from '../../shared/agents.ts'
import { formatValidationError } from '../../shared/validation.ts'
import { CHECKED_BY_SERVICE, NO_ARGUMENTS, oneArgument } from '../requests/arguments.ts'
import { GENERIC_ERROR } from '../requests/describe-error.ts'
import { requestDoor } from '../requests/request-door.ts'
import type { TrustedIpc } from '../shell/trusted-ipc.ts'
import { type AgentCollaborators, AgentService } from './agent-service.ts'
import { type AgentPage, AgentToolRelay } from './tool-relay.ts'

const MAX_AGENT_RESULT_CHARS = 1_000_000
const MAX_ANSWER_LABEL_CHARS = 1000
const MAX_ANSWER_ERROR_CHARS = 2000

const AnswerSchema = z.discriminatedUnion('ok', [
  z.object({
    ok: z.literal(true),
    label: z.string().max(MAX_ANSWER_LABEL_CHARS),
    result: z.custom<AgentResult>(fitsInResult)
  }),
  z.object({ ok: z.literal(false), error: z.string().min(1).max(MAX_ANSWER_ERROR_CHARS) })
])

const UNREADABLE: AgentToolAnswer = { ok: false, error: 'Pelliwick could not send its answer.' }

/** What fails here is the disk or the keyring, and their own words help the user most. */
const register = requestDoor({
  tag: 'agents',
  unexpected: (error) => (error instanceof Error ? error.message : GENERIC_ERROR),
  refusal: (_channel, failure) => formatValidationError(failure, 'Invalid request')
})

/** Builds the service, with the page as the one who answers its lookups, and registers its requests. */
export function createAgentAccess(ipc: TrustedIpc, collaborators: Omit<AgentCollaborators, 'runTool'>): AgentService {
  const relay = new AgentToolRelay()
  const service = new AgentService({ ...collaborators, runTool: (tool, args) => relay.run(tool, args) })
  registerAgentIpc(ipc, service, relay)
  return service
}

function registerAgentIpc(ipc: TrustedIpc, service: AgentService, relay: AgentToolRelay): void {
  register(ipc, IPC.agentsGetState, NO_ARGUMENTS, () => service.getState())
  register(ipc, IPC.agentsSetEnabled, oneArgument(z.boolean()), ([enabled]) => service.setEnabled(enabled))
  register(ipc, IPC.agentsResetToken, NO_ARGUMENTS, () => service.resetToken())
  register(ipc, IPC.agentsChangePort, NO_ARGUMENTS, () => service.changePort())
  register(ipc, IPC.agentsCopyConnection, oneArgument(z.enum(AGENT_CLIENT_KINDS)), ([kind]) =>
    service.copyConnection(kind)
  )

  const watched = new WeakSet<AgentPage>()
  register(ipc, IPC.agentsServe, oneArgument(z.boolean()), ([serving], page) => {
    if (!serving) return relay.stop(page)
    if (!watched.has(page)) page.once('destroyed', () => relay.stop(page))
    watched.add(page)
    relay.serve(page)
  })
  register(ipc, IPC.agentsAnswer, CHECKED_BY_SERVICE, ([requestId, answer], page) => {
    if (typeof requestId === 'string') relay.answer(page, requestId, AnswerSchema.safeParse(answer).data ?? UNREADABLE)
  })
}

function fitsInResult(value: unknown): boolean {
  try {
    return typeof value === 'object' && value !== null && JSON.stringify(value).length <= MAX_AGENT_RESULT_CHARS
  } catch {
    return false
  }
}
