import { ASSISTANT_TOOLS } from '../../../shared/assistant-tools.ts'
import { partialTagLength } from '../../../shared/text.ts'
import { isWithinLimits, type ToolCall, UNREADABLE_CALL } from '../../../shared/tool-call.ts'
import { extractJsonObject, isJsonObject } from '../json.ts'

export const TOOL_CALL_OPEN = '<tool_call>'
export const TOOL_CALL_CLOSE = '</tool_call>'

/** Nothing yet, JSON, or a fence, whole or in the making: models leave the markers out. */
const MAY_BE_BARE_CALL = /^(?:\{|```|`{0,2}$)/

export interface Reply {
  readonly text: string
  readonly call?: ToolCall
}

/** Lets through what can't belong to a tool call, as soon as that is known. */
export class ToolCallScanner {
  private held = ''
  private state: 'opening' | 'text' | 'call' = 'opening'

  /** Answers what may be shown now. */
  push(piece: string): string {
    if (this.state === 'call') return ''
    this.held = this.state === 'opening' ? (this.held + piece).trimStart() : this.held + piece
    const marker = this.held.indexOf(TOOL_CALL_OPEN)
    if (marker !== -1) {
      this.state = 'call'
      return this.held.slice(0, marker)
    }
    if (this.state === 'opening' && MAY_BE_BARE_CALL.test(this.held)) return ''
    this.state = 'text'
    const visible = this.held.slice(0, this.held.length - partialTagLength(this.held, TOOL_CALL_OPEN))
    this.held = this.held.slice(visible.length)
    return visible
  }
}

/** A finished answer as its words and its call. What follows a call is dropped. */
export function splitReply(content: string): Reply {
  const marker = content.indexOf(TOOL_CALL_OPEN)
  if (marker !== -1) {
    const [json = ''] = content.slice(marker + TOOL_CALL_OPEN.length).split(TOOL_CALL_CLOSE, 1)
    const before = content.slice(0, marker).trimEnd()
    return { text: before.replace(/```[a-z]*$/i, '').trim(), call: parseToolCall(json) ?? UNREADABLE_CALL }
  }
  const text = content.trim()
  const bare = text.replace(/^```[a-z]*|```$/gi, '').trim()
  const call = bare.startsWith('{') && bare.endsWith('}') ? parseToolCall(bare) : undefined
  return call && ASSISTANT_TOOLS.includes(call.name) ? { text: '', call } : { text }
}

/** Takes the other names, too, that models know for the two fields. */
function parseToolCall(text: string): ToolCall | undefined {
  const json = extractJsonObject(text)
  const name = json?.name ?? json?.tool
  if (typeof name !== 'string' || name.trim() === '') return undefined
  const given = json?.arguments ?? json?.args ?? json?.parameters
  const values = typeof given === 'string' ? extractJsonObject(given) : given
  const call = { name: name.trim(), arguments: isJsonObject(values) ? values : {} }
  return isWithinLimits(call) ? call : undefined
}
