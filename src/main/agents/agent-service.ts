import { randomBytes } from 'node:crypto'
import type { AgentState, AgentStatus, AgentTool, AgentToolAnswer } from '../../bridge/agents.ts'
import {
  AGENT_TOKEN_PREFIX,
  type AgentClientKind,
  agentConnection,
  agentServerUrl,
  DEFAULT_AGENT_PORT,
  MAX_AGENT_ACTIVITY,
  MAX_AGENT_CLIENTS
} from '../../shared/agents.ts'
import { APP_NAME } from '../../shared/product.ts'
import { cutText } from '../../shared/text.ts'
import { UserFacingError } from '../../shared/user-facing-error.ts'
import type { JsonStore } from '../storage/json-store.ts'
import type { SecretStore } from '../storage/secret-store.ts'
import { checkAgentArguments } from './check-arguments.ts'
import type { JsonObject } from './json-rpc.ts'
import { type McpClient, type ToolResult, toolError, toolText } from './mcp-messages.ts'
import { McpHttpServer } from './mcp-server.ts'
import { redactResult } from './redact-result.ts'
import { AGENT_INSTRUCTIONS, AGENT_TOOL_DEFINITIONS } from './tool-definitions.ts'

const AGENT_TOKEN_KEY = 'agents.token'
const TOKEN_BYTES = 32
const HINT_CHARS = 4
const MAX_LABEL_CHARS = 200
const MAX_LOOKUPS_AT_ONCE = 4
const FIRST_USER_PORT = 1024
const LAST_PORT = 65535
/** By this name the bridge of Claude Desktop first tries the line; then it connects as who it is. */
const LINE_TEST = 'mcp-remote-fallback-test'
/** The system chooses a free one. */
const ANY_PORT = 0

const FAILED: Readonly<Record<AgentTool, string>> = {
  list_accounts: 'Could not list your mailboxes',
  search_mail: 'Could not search mail',
  read_mail: 'Could not open an email',
  list_todos: 'Could not check your schedules'
}

export interface AgentSettings {
  readonly enabled: boolean
  /** Where the server last listened: the agents have been told that port. */
  readonly port: number
}

export interface AgentCollaborators {
  readonly store: Pick<JsonStore<AgentSettings>, 'get' | 'assign'>
  readonly secrets: Pick<SecretStore, 'get' | 'set'>
  readonly version: string
  /** Never fails. */
  readonly runTool: (tool: AgentTool, args: JsonObject) => Promise<AgentToolAnswer>
  readonly writeClipboard: (text: string) => void | Promise<void>
  readonly onStateChange: (state: AgentState) => void
  readonly defaultPort?: number
  readonly now?: () => number
}

/** Lets agents on this computer read mail: the switch, the token, the server, and who asked for what. */
export class AgentService {
  private readonly with: Required<AgentCollaborators>
  private readonly server: McpHttpServer
  private status: AgentStatus = { phase: 'off' }
  private clients: AgentState['clients'] = []
  private activity: AgentState['activity'] = []
  private lookups = 0
  /** Undefined until the secret store has been asked. */
  private token: string | null | undefined
  private changes: Promise<unknown> = Promise.resolve()

  constructor(collaborators: AgentCollaborators) {
    this.with = { defaultPort: DEFAULT_AGENT_PORT, now: Date.now, ...collaborators }
    this.server = new McpHttpServer({
      token: () => this.currentToken(),
      handlers: {
        serverInfo: { name: 'pelliwick', title: APP_NAME, version: collaborators.version },
        instructions: AGENT_INSTRUCTIONS,
        tools: AGENT_TOOL_DEFINITIONS,
        callTool: (tool: AgentTool, args) => this.callTool(tool, args),
        onInitialize: (client) => this.connected(client)
      }
    })
  }

  getState(): AgentState {
    return {
      enabled: this.isEnabled(),
      url: agentServerUrl(this.server.port ?? this.savedPort() ?? this.with.defaultPort),
      status: this.status,
      tokenHint: this.currentToken()?.slice(-HINT_CHARS) ?? '',
      clients: this.clients,
      activity: this.activity
    }
  }

  start(): Promise<AgentState> {
    return this.serialized(async () => {
      if (this.isEnabled() && this.server.port === null) await this.listen()
    })
  }

  setEnabled(enabled: boolean): Promise<AgentState> {
    return this.serialized(async () => {
      // The token first: where it can't be kept, access stays off.
      if (enabled && this.currentToken() === null) this.saveToken(newToken())
      this.with.store.assign({ enabled })
      if (!enabled) {
        await this.server.close()
        this.setStatus({ phase: 'off' })
      } else if (this.server.port === null) {
        await this.listen()
      }
    })
  }

  resetToken(): Promise<AgentState> {
    return this.serialized(() => {
      this.saveToken(newToken())
      this.emit()
    })
  }

  /** With a new token: whoever sits on the old port has been handed the old one by the first agent to start. */
  changePort(): Promise<AgentState> {
    return this.serialized(async () => {
      if (!this.isEnabled()) return
      this.saveToken(newToken())
      await this.listen(ANY_PORT)
    })
  }

  /** The only way by which the token leaves this process. */
  async copyConnection(kind: AgentClientKind): Promise<void> {
    const { enabled, url } = this.getState()
    const token = this.currentToken()
    if (!enabled || token === null) throw new UserFacingError('Turn on agent access first.')
    await this.with.writeClipboard(agentConnection(kind, url, token))
  }

  /** For a quit: the switch stays as it is. */
  async stop(): Promise<void> {
    await this.serialized(() => this.server.close())
  }

  private async listen(port?: number): Promise<void> {
    const saved = this.savedPort()
    const wanted = port ?? saved ?? this.with.defaultPort
    this.setStatus({ phase: 'starting' })
    try {
      const bound = await this.server.listen(wanted)
      if (bound !== saved) this.rememberPort(bound)
    } catch (error) {
      // While no agent knows a port, any will do.
      if (isPortTaken(error) && port === undefined && saved === null) return this.listen(ANY_PORT)
      console.error(
        `[agents] could not listen on port ${wanted}: ${error instanceof Error ? error.message : 'unknown error'}`
      )
      return this.setStatus(listenFailure(error, wanted))
    }
    this.setStatus({ phase: 'running' })
  }

  private rememberPort(port: number): void {
    try {
      this.with.store.assign({ port })
    } catch (error) {
      console.error(`[agents] could not remember port ${port}:`, error)
    }
  }

  private async callTool(tool: AgentTool, args: JsonObject): Promise<ToolResult> {
    const checked = checkAgentArguments(tool, args)
    if (!checked.ok) return this.finish(tool, checked)
    if (this.lookups >= MAX_LOOKUPS_AT_ONCE) {
      return toolError('Pelliwick is busy with other requests. Try again in a moment.')
    }
    this.lookups++
    try {
      return this.finish(tool, await this.with.runTool(tool, checked.args))
    } finally {
      this.lookups--
    }
  }

  private finish(tool: AgentTool, answer: AgentToolAnswer): ToolResult {
    this.record(tool, answer.ok ? answer.label : FAILED[tool], answer.ok)
    return answer.ok ? toolText(JSON.stringify(redactResult(answer.result), null, 2)) : toolError(answer.error)
  }

  private connected(client: McpClient): void {
    if (client.name === LINE_TEST) return
    const others = this.clients.filter(({ name }) => name !== client.name)
    this.clients = [{ ...client, at: this.with.now() }, ...others].slice(0, MAX_AGENT_CLIENTS)
    this.emit()
  }

  private record(tool: AgentTool, label: string, ok: boolean): void {
    const entry = { at: this.with.now(), tool, label: cutText(label, MAX_LABEL_CHARS), ok }
    this.activity = [entry, ...this.activity].slice(0, MAX_AGENT_ACTIVITY)
    this.emit()
  }

  private isEnabled(): boolean {
    return this.with.store.get('enabled') === true
  }

  private savedPort(): number | null {
    const port = this.with.store.get('port')
    return typeof port === 'number' && Number.isInteger(port) && port >= FIRST_USER_PORT && port <= LAST_PORT
      ? port
      : null
  }

  private currentToken(): string | null {
    if (this.token === undefined) this.token = this.with.secrets.get(AGENT_TOKEN_KEY) || null
    return this.token
  }

  private saveToken(token: string): void {
    this.with.secrets.set(AGENT_TOKEN_KEY, token)
    this.token = token
  }

  private setStatus(status: AgentStatus): void {
    this.status = status
    this.emit()
  }

  private emit(): void {
    this.with.onStateChange(this.getState())
  }

  /** One change after the other, whether the one before has failed or not. */
  private serialized(change: () => void | Promise<void>): Promise<AgentState> {
    const changed = this.changes.then(change).then(() => this.getState())
    this.changes = changed.catch(() => {})
    return changed
  }
}

function newToken(): string {
  return AGENT_TOKEN_PREFIX + randomBytes(TOKEN_BYTES).toString('base64url')
}

/** Windows keeps ranges of ports for itself, and refuses them with EACCES. */
function isPortTaken(error: unknown): boolean {
  return error instanceof Error && 'code' in error && (error.code === 'EADDRINUSE' || error.code === 'EACCES')
}

function listenFailure(error: unknown, port: number): AgentStatus {
  if (!isPortTaken(error)) {
    return { phase: 'error', message: 'Pelliwick could not start serving agents. Try again, or restart Pelliwick.' }
  }
  const message = `Another program is using port ${port}, so agents can’t connect. Use another port, then copy the setup into your agents again.`
  return { phase: 'error', message, portInUse: true }
}
