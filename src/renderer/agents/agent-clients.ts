import type { AgentClientKind } from '../../shared/agents.ts'

/** A second list of that name would push the first one out. */
const BESIDE_OTHERS = 'Where the file already has “mcpServers”, add only the “pelliwick” part to it.'

/** What each agent is called, and where its setup goes. */
export const AGENT_CLIENTS: Readonly<Record<AgentClientKind, { readonly name: string; readonly hint: string }>> = {
  'claude-code': {
    name: 'Claude Code',
    hint: 'Run this in a terminal. It adds Pelliwick for all your projects. If it says that pelliwick already exists, run “claude mcp remove --scope user pelliwick” first.'
  },
  codex: { name: 'Codex', hint: 'Add this to ~/.codex/config.toml, then start Codex again.' },
  cursor: {
    name: 'Cursor',
    hint: `Add this to ~/.cursor/mcp.json, or to .cursor/mcp.json in a project. ${BESIDE_OTHERS}`
  },
  'claude-desktop': {
    name: 'Claude Desktop',
    hint: `In Claude, open Settings → Developer → Edit Config, add this to claude_desktop_config.json, then restart Claude. ${BESIDE_OTHERS} It needs Node.js, as mcp-remote connects Claude to Pelliwick.`
  },
  other: {
    name: 'Another agent',
    hint: 'For any agent that connects to MCP servers over HTTP (Streamable HTTP): the address, and the header it sends with every request.'
  }
}
