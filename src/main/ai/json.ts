import type { JsonObject } from '../storage/json-file.ts'
import { scrub } from './errors.ts'

/** What is read of an error answer, the service's or a provider's. */
export interface ErrorFields {
  /** 200 for an error inside a stream. */
  readonly status: number
  readonly code?: string
  readonly message?: string
  readonly param?: string
  readonly retryAfterMs?: number
  /** The answer is a page of someone in between, such as a firewall or a hotel's network. */
  readonly isForeign?: boolean
  /** Where a redirect leads that isn't followed. */
  readonly movedTo?: string
}

export function isJsonObject(value: unknown): value is JsonObject {
  return typeof value === 'object' && value !== null && !Array.isArray(value)
}

/** Nothing for what isn't JSON. */
export function parseJsonValue(text: string): unknown {
  try {
    return JSON.parse(text)
  } catch {
    return undefined
  }
}

/** Only an object counts. */
export function parseJson(text: string): JsonObject | undefined {
  const value = parseJsonValue(text)
  return isJsonObject(value) ? value : undefined
}

/** Whether this is no answer of a service, which speaks JSON or says nothing. */
export function isForeignAnswer(text: string): boolean {
  return text.trim() !== '' && parseJsonValue(text) === undefined
}

/** The last one need not end: a search that can't fail has nothing to go back for, however long the text. */
const STRINGS = /"(?:[^"\\]+|\\.)*"?/gs

/** The object that begins at the first brace of a model's answer, whatever stands around it. */
export function extractJsonObject(text: string): JsonObject | undefined {
  const start = text.indexOf('{')
  if (start === -1) return undefined
  const object = text.slice(start, objectEnd(text, start))
  return parseJson(object) ?? parseJson(object.replace(STRINGS, escapeControls))
}

/** Models that aren't held to JSON write the lines of a letter as they are. */
function escapeControls(string: string): string {
  return string.replace(/\p{Cc}/gu, (sign) => JSON.stringify(sign).slice(1, -1))
}

function objectEnd(text: string, start: number): number {
  let depth = 0
  let quoted = false
  for (let index = start; index < text.length; index++) {
    const character = text[index]
    if (character === '"') quoted = !quoted
    else if (quoted) index += character === '\\' ? 1 : 0
    else if (character === '{') depth++
    else if (character === '}' && --depth === 0) return index + 1
  }
  return text.length
}

/** Reads an answer's "error". */
export function errorFieldsIn(json: unknown, status: number, ...secrets: readonly string[]): ErrorFields | undefined {
  return isJsonObject(json) && isJsonObject(json.error) ? errorFields(json.error, status, ...secrets) : undefined
}

/** Servers quote what they refuse, so the request's secrets are taken out here. */
export function errorFields(
  { code, message, param }: JsonObject,
  status: number,
  ...secrets: readonly string[]
): ErrorFields {
  return {
    status,
    ...((typeof code === 'string' || typeof code === 'number') && code !== '' && { code: String(code) }),
    ...(typeof message === 'string' && { message: scrub(message, ...secrets) }),
    ...(typeof param === 'string' && param !== '' && { param })
  }
}
