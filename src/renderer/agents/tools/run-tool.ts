/*
 * Sends an agent's request to the tool it names and turns whatever is thrown on the way into a
 * refusal that the agent can read.
 */
import type { AgentToolAnswer, AgentToolRequest } from '../../../bridge/agents.ts'
import { listAccounts } from './list-accounts.ts'
import { todosTool } from './list-todos.ts'
import { readTool } from './read-mail.ts'
import { failed } from './result-parts.ts'
import { searchTool } from './search-mail.ts'

/** Never fails: an agent gets a sentence for whatever went wrong. */
export async function runAgentTool({
  tool,
  arguments: args
}: Omit<AgentToolRequest, 'requestId'>): Promise<AgentToolAnswer> {
  try {
    switch (tool) {
      case 'list_accounts':
        return listAccounts()
      case 'search_mail':
        // The await is needed: a promise returned as it is would reject outside this try, and the
        // catch would miss it.
        return await searchTool(args)
      case 'read_mail':
        return await readTool(args)
      case 'list_todos':
        return await todosTool(args)
      default:
        return failed(`Pelliwick has no tool ${JSON.stringify(String(tool))}.`)
    }
  } catch (error) {
    // The details stay in the console; the agent is told only a general sentence.
    console.error('[pelliwick] an agent’s lookup failed', error)
    return failed('Pelliwick could not read its mailbox. Try again.')
  }
}
