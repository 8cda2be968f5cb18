/*
 * Holds the renderer's copy of the agent access state, which the main process owns. States arrive
 * in three ways: as events, as the answer to a first load, and as the result of a change the user
 * asked for. All of them pass through applyAgentState, which replaces the whole state and raises
 * the revision. Failed changes and copies end in a toast, while a failed load is only logged.
 */
import { create } from 'zustand'
import type { AgentState } from '../../bridge/agents.ts'
import type { Bridge } from '../../bridge/bridge.ts'
import { type AgentClientKind, agentServerUrl, DEFAULT_AGENT_PORT } from '../../shared/agents.ts'
import { getBridge } from '../state/bridge.ts'
import { toastError } from '../state/toast-error.ts'
import { useUi } from '../state/ui.ts'
import { AGENT_CLIENTS } from './agent-clients.ts'

export const DEMO_AGENTS_MESSAGE =
  'AI agents connect to the Pelliwick desktop app. This browser preview has no server for them to reach.'
export const RESTART_AGENTS_MESSAGE = 'Restart Pelliwick to turn on MCP.'

interface AgentsState {
  /** Null until the main process has told. */
  readonly access: AgentState | null
}

export const useAgents = create<AgentsState>()(() => ({ access: null }))

/** Counts the states taken in, so that an old answer can tell that it is late. */
let revision = 0

/**
 * The state to show before the main process has answered. The address is built from the default
 * port and may differ from the one in use later.
 */
export function offState(): AgentState {
  const url = agentServerUrl(DEFAULT_AGENT_PORT)
  return { enabled: false, url, status: { phase: 'off' }, tokenHint: '', clients: [], activity: [] }
}

/** Missing while a newer page runs in the window of an older program. */
export function bridgeAgents(): Bridge['agents'] | undefined {
  return getBridge().agents
}

export function listenForAgentEvents(): () => void {
  // Without an agents bridge the caller still gets a function to call when it stops listening.
  return bridgeAgents()?.onStateChange(applyAgentState) ?? (() => {})
}

export async function loadAgentState(): Promise<void> {
  const asked = revision
  try {
    const state = await bridgeAgents()?.getState()
    // If an event raised the revision from 3 to 4 while this request was under way, the answer is
    // older than what is shown and is dropped.
    if (state && revision === asked) applyAgentState(state)
  } catch (error) {
    console.error('[pelliwick] Could not load agent access.', error)
  }
}

export function setAgentsEnabled(enabled: boolean): Promise<void> {
  return change(() => api().setEnabled(enabled), `Could not turn ${enabled ? 'on' : 'off'} agent access.`)
}

export function resetAgentToken(): Promise<void> {
  return change(() => api().resetToken(), 'Could not make a new token.')
}

export function changeAgentPort(): Promise<void> {
  return change(() => api().changePort(), 'Could not move to another port.')
}

/** The main process writes the clipboard: the page never has the token. */
export async function copyAgentSetup(kind: AgentClientKind): Promise<void> {
  try {
    await api().copyConnection(kind)
    useUi.getState().pushToast({ message: `Copied the setup for ${AGENT_CLIENTS[kind].name}` })
  } catch (error) {
    toastError(error, 'Could not copy the setup.')
  }
}

/**
 * The operation is called inside the try, so the error that api throws without a bridge becomes a
 * toast too. The promise doesn't reject, and after a failure the access state stays as it was.
 */
async function change(operation: () => Promise<AgentState>, fallback: string): Promise<void> {
  try {
    applyAgentState(await operation())
  } catch (error) {
    toastError(error, fallback)
  }
}

function applyAgentState(access: AgentState): void {
  revision++
  useAgents.setState({ access })
}

function api(): Bridge['agents'] {
  const agents = bridgeAgents()
  if (!agents) throw new Error(RESTART_AGENTS_MESSAGE)
  return agents
}
