/*
 * Types for the service through which outside agents look into the mail. Requests read or change
 * its state, and pushes carry that state and the agents' tool calls the other way. A tool call is
 * a push, which has no return value, so its answer comes back as a request of its own,
 * 'agents:answer'.
 */
import type { AgentClientKind } from '../shared/agents.ts'

export type AgentTool = 'list_accounts' | 'search_mail' | 'read_mail' | 'list_todos'

/**
 * portInUse is true or absent, never false, and can be read only once the phase is known to be
 * 'error'.
 */
export type AgentStatus =
  | { readonly phase: 'off' | 'starting' | 'running' }
  | { readonly phase: 'error'; readonly message: string; readonly portInUse?: true }

export interface AgentState {
  readonly enabled: boolean
  readonly url: string
  readonly status: AgentStatus
  /** The token's last four characters. */
  readonly tokenHint: string
  readonly clients: readonly { readonly name: string; readonly version?: string; readonly at: number }[]
  readonly activity: readonly {
    readonly at: number
    readonly tool: AgentTool
    readonly label: string
    readonly ok: boolean
  }[]
}

/**
 * The requestId has to come back unchanged with 'agents:answer', as nothing else there says which
 * call is answered.
 */
export interface AgentToolRequest {
  readonly requestId: string
  readonly tool: AgentTool
  readonly arguments: Readonly<Record<string, unknown>>
}

/**
 * What a lookup tells an agent. Named are the members in which the main process looks for secrets; beside them
 * agents get whatever else the page tells.
 */
export type AgentResult = AgentMail | AgentSearch | AgentTodos | AgentMailboxes

export interface AgentMail {
  readonly subject: string
  readonly text: string
}

export interface AgentSearch {
  readonly total: number
  readonly note?: string
  readonly emails: readonly { readonly subject: string; readonly preview: string }[]
}

export interface AgentTodos {
  readonly total: number
  readonly note?: string
  readonly todos: readonly object[]
}

export interface AgentMailboxes {
  readonly mailboxes: readonly object[]
}

export type AgentToolAnswer =
  | { readonly ok: true; readonly label: string; readonly result: AgentResult }
  | { readonly ok: false; readonly error: string }

/**
 * The first four answer the whole AgentState, the same type that 'agents:event' pushes, so one
 * handler can take both.
 */
export interface AgentRequests {
  'agents:get-state': () => AgentState
  'agents:set-enabled': (enabled: boolean) => AgentState
  'agents:reset-token': () => AgentState
  'agents:change-port': () => AgentState
  'agents:copy-connection': (kind: AgentClientKind) => void
  'agents:serve': (serving: boolean) => void
  'agents:answer': (requestId: string, answer: AgentToolAnswer) => void
}

export interface AgentPushes {
  'agents:event': AgentState
  'agents:request': AgentToolRequest
}
