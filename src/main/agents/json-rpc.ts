export const JSON_RPC_ERRORS = {
  parse: -32700,
  invalidRequest: -32600,
  methodNotFound: -32601,
  invalidParams: -32602,
  internal: -32603
} as const

export type JsonObject = Readonly<Record<string, unknown>>
type Id = string | number

export type JsonRpcAnswer = { readonly jsonrpc: '2.0'; readonly id: Id | null } & (
  | { readonly result: unknown }
  | { readonly error: { readonly code: number; readonly message: string } }
)

/** A failure that the client is told of as it is. */
export class McpError extends Error {
  readonly code: number

  constructor(code: number, message: string) {
    super(message)
    this.code = code
  }
}

/** The id is null where the request has no usable one. */
export function errorAnswer(id: Id | null, code: number, message: string): JsonRpcAnswer {
  return { jsonrpc: '2.0', id, error: { code, message } }
}

export function isJsonObject(value: unknown): value is JsonObject {
  return typeof value === 'object' && value !== null && !Array.isArray(value)
}

export function isId(value: unknown): value is Id {
  return typeof value === 'string' || Number.isFinite(value)
}

/** All that the log gets of a failure: its message could quote a request. */
export function errorClass(error: unknown): string {
  return error instanceof Error ? error.constructor.name : 'unknown error'
}
