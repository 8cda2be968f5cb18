// What both processes know of agent access.

export const DEFAULT_AGENT_SEARCH_LIMIT = 10
export const MAX_AGENT_SEARCH_LIMIT = 50
export const MAX_AGENT_READ_CHARS = 20_000
export const DEFAULT_AGENT_PORT = 41872
export const AGENT_MCP_PATH = '/mcp'
export const AGENT_TOKEN_PREFIX = 'pmcp_'
export const MAX_AGENT_CLIENTS = 5
export const MAX_AGENT_ACTIVITY = 20

/** The agents that have a setup text, in the order in which they are offered. */
export const AGENT_CLIENT_KINDS = ['claude-code', 'codex', 'cursor', 'claude-desktop', 'other'] as const

export type AgentClientKind = (typeof AGENT_CLIENT_KINDS)[number]

/** Never a host name: "localhost" may lead to the IPv6 address, where nobody listens. */
export function agentServerUrl(port: number): string {
  return `http://127.0.0.1:${port}${AGENT_MCP_PATH}`
}

export function maskedAgentToken(hint: string): string {
  return `${AGENT_TOKEN_PREFIX}••••${hint}`
}

/** What the user pastes into an agent to connect it. */
export function agentConnection(kind: AgentClientKind, url: string, token: string): string {
  const authorization = `Bearer ${token}`
  switch (kind) {
    case 'claude-code':
      return `claude mcp add --transport http --scope user pelliwick ${url} --header "Authorization: ${authorization}"`
    case 'codex':
      return `[mcp_servers.pelliwick]\nurl = "${url}"\nhttp_headers = { Authorization = "${authorization}" }`
    case 'cursor':
      return serverList({ url, headers: { Authorization: authorization } })
    case 'claude-desktop':
      return serverList({
        command: 'npx',
        // No blank in an argument, which Windows would split; and the token stays out of the list of processes.
        args: ['-y', 'mcp-remote', url, '--header', `Authorization:\${PELLIWICK_AUTHORIZATION}`],
        env: { PELLIWICK_AUTHORIZATION: authorization }
      })
    case 'other':
      return `URL: ${url}\nHeader: Authorization: ${authorization}`
  }
}

function serverList(pelliwick: object): string {
  return JSON.stringify({ mcpServers: { pelliwick } }, null, 2)
}
