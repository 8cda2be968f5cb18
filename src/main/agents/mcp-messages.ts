import { cutText } from '../../shared/text.ts'
import {
  errorAnswer,
  errorClass,
  isId,
  isJsonObject,
  JSON_RPC_ERRORS,
  type JsonObject,
  type JsonRpcAnswer,
  McpError
} from './json-rpc.ts'

/** The newest first. */
export const MCP_PROTOCOL_VERSIONS = ['2025-11-25', '2025-06-18', '2025-03-26', '2024-11-05'] as const

const MAX_QUOTED_CHARS = 64
const MAX_CLIENT_NAME_CHARS = 100
const MAX_CLIENT_VERSION_CHARS = 40

export interface McpClient {
  readonly name: string
  readonly version?: string
}

export interface ToolResult {
  readonly content: readonly [{ readonly type: 'text'; readonly text: string }]
  readonly isError?: true
}

export interface McpHandlers<Tool extends string = string> {
  readonly serverInfo: { readonly name: string; readonly title: string; readonly version: string }
  readonly instructions: string
  readonly tools: readonly { readonly name: Tool }[]
  callTool(tool: Tool, args: JsonObject): Promise<ToolResult>
  onInitialize?(client: McpClient): void
}

export function toolText(text: string): ToolResult {
  return { content: [{ type: 'text', text }] }
}

/** A failure that the model reads and can mend, unlike one of the protocol. */
export function toolError(message: string): ToolResult {
  return { ...toolText(message), isError: true }
}

export function isProtocolVersion(value: unknown): value is (typeof MCP_PROTOCOL_VERSIONS)[number] {
  return MCP_PROTOCOL_VERSIONS.some((version) => version === value)
}

/** The answer to one message; a notification and a client's own response get none. */
export async function handleMcpMessage(message: unknown, handlers: McpHandlers): Promise<JsonRpcAnswer | null> {
  const { invalidRequest, invalidParams, internal } = JSON_RPC_ERRORS
  if (!isJsonObject(message) || message.jsonrpc !== '2.0') {
    return errorAnswer(null, invalidRequest, 'Invalid request: not a JSON-RPC 2.0 message.')
  }
  const { id, method } = message
  if (typeof method !== 'string') {
    if ('result' in message || 'error' in message) return null
    return errorAnswer(isId(id) ? id : null, invalidRequest, 'Invalid request: no method.')
  }
  if (!('id' in message)) return null
  if (!isId(id)) return errorAnswer(null, invalidRequest, 'Invalid request: the id must be a string or a number.')
  const params = message.params ?? {}
  if (!isJsonObject(params)) return errorAnswer(id, invalidParams, 'Invalid params: expected an object.')

  try {
    return { jsonrpc: '2.0', id, result: await answer(method, params, handlers) }
  } catch (error) {
    if (error instanceof McpError) return errorAnswer(id, error.code, error.message)
    console.error(`[agents] an MCP ${cutText(method, MAX_QUOTED_CHARS)} request failed (${errorClass(error)})`)
    return errorAnswer(id, internal, 'Internal error.')
  }
}

async function answer(method: string, params: JsonObject, handlers: McpHandlers): Promise<object> {
  switch (method) {
    case 'initialize': {
      const client = clientOf(params)
      if (client) handlers.onInitialize?.(client)
      return {
        protocolVersion: negotiateVersion(params.protocolVersion),
        capabilities: { tools: { listChanged: false } },
        serverInfo: handlers.serverInfo,
        instructions: handlers.instructions
      }
    }
    case 'ping':
      return {}
    case 'tools/list':
      return { tools: handlers.tools }
    case 'tools/call':
      return callTool(params, handlers)
    default:
      throw new McpError(JSON_RPC_ERRORS.methodNotFound, `Method not found: ${cutText(method, MAX_QUOTED_CHARS)}`)
  }
}

async function callTool({ name, arguments: given }: JsonObject, handlers: McpHandlers): Promise<ToolResult> {
  const names = handlers.tools.map((tool) => tool.name)
  if (typeof name !== 'string' || !names.includes(name)) {
    const asked = typeof name === 'string' ? JSON.stringify(cutText(name, MAX_QUOTED_CHARS)) : 'without a name'
    throw new McpError(JSON_RPC_ERRORS.invalidParams, `Unknown tool ${asked}. The tools are ${names.join(', ')}.`)
  }
  const args = given ?? {}
  return isJsonObject(args) ? handlers.callTool(name, args) : toolError('The arguments must be a JSON object.')
}

function clientOf({ clientInfo }: JsonObject): McpClient | null {
  if (!isJsonObject(clientInfo)) return null
  const text = (value: unknown, max: number) => (typeof value === 'string' ? cutText(value.trim(), max) : '')
  const name = text(clientInfo.name, MAX_CLIENT_NAME_CHARS)
  const version = text(clientInfo.version, MAX_CLIENT_VERSION_CHARS)
  return name === '' ? null : { name, ...(version !== '' && { version }) }
}

function negotiateVersion(requested: unknown): string {
  return isProtocolVersion(requested) ? requested : MCP_PROTOCOL_VERSIONS[0]
}
