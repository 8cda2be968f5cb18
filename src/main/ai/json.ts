import type { JsonObject } from '../storage/json-file.ts'
import { scrub } from './errors.ts'

/** What is read of an error answer, the service's or a provider's. */
export interface ErrorFields {
  /** 200 for an error inside a stream. */
  readonly status: number
  readonly code?: string
  readonly message?: string
  readonly param?: string
}

export function isJsonObject(value: unknown): value is JsonObject {
  return typeof value === 'object' && value !== null && !Array.isArray(value)
}

/** Only an object counts. */
export function parseJson(text: string): JsonObject | undefined {
  try {
    const value: unknown = JSON.parse(text)
    return isJsonObject(value) ? value : undefined
  } catch {
    return undefined
  }
}

/** The object in a model's answer, whatever fences and prose stand around it. */
export function extractJsonObject(text: string): JsonObject | undefined {
  const bare = text.replace(/```(?:json)?/gi, '')
  const start = bare.indexOf('{')
  return start === -1 ? undefined : parseJson(bare.slice(start, bare.lastIndexOf('}') + 1))
}

/** Reads an answer's "error". Servers quote what they refuse, so the request's key or token is taken out here. */
export function errorFieldsIn(json: JsonObject | undefined, status: number, secret?: string): ErrorFields | undefined {
  if (!isJsonObject(json?.error)) return undefined
  const { code, message, param } = json.error
  return {
    status,
    ...((typeof code === 'string' || typeof code === 'number') && code !== '' && { code: String(code) }),
    ...(typeof message === 'string' && { message: scrub(message, secret) }),
    ...(typeof param === 'string' && param !== '' && { param })
  }
}
