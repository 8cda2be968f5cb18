import { MAX_ASSISTANT_TOOL_ARGUMENTS_CHARS, MAX_ASSISTANT_TOOL_NAME_CHARS } from './ai-limits.ts'

export interface ToolCall {
  readonly name: string
  readonly arguments: Readonly<Record<string, unknown>>
}

/** Stands for a call that made no sense. The page answers it like any tool that doesn't exist. */
export const UNREADABLE_CALL: ToolCall = { name: '', arguments: {} }

/** A call goes back to the model with each later question, and a longer one would have all of them refused. */
export function isWithinLimits(call: ToolCall): boolean {
  return (
    call.name.length <= MAX_ASSISTANT_TOOL_NAME_CHARS &&
    JSON.stringify(call.arguments).length <= MAX_ASSISTANT_TOOL_ARGUMENTS_CHARS
  )
}
