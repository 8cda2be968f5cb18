import type { AgentToolRequest } from '../../bridge/agents.ts'
import { bridgeAgents } from './agent-state.ts'

/** Answers the agents' lookups until the function that it gives is called. */
export function serveAgentTools(): () => void {
  const agents = bridgeAgents()
  if (!agents) return () => {}
  const answer = async (request: AgentToolRequest) => {
    try {
      // The first screen has no use for the tools, nor for the library that checks their arguments.
      const { runAgentTool } = await import('./tools/run-tool.ts')
      await agents.answer(request.requestId, await runAgentTool(request))
    } catch (error) {
      console.error('[pelliwick] Could not answer an agent.', error)
    }
  }
  // Listening comes first: lookups may be waiting for a page.
  const stopListening = agents.onToolRequest((request) => void answer(request))
  agents.serve(true).catch((error: unknown) => console.error('[pelliwick] Could not start answering agents.', error))
  return () => {
    stopListening()
    agents.serve(false).catch(() => {})
  }
}
