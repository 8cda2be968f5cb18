import type { JsonObject } from '../../storage/json-file.ts'
import { type ErrorFields, errorFields, isJsonObject } from '../json.ts'

/**
 * What a provider says of a refusal. It stands in "error", as an object or as mere words, or beside it in "message" or
 * "detail"; some put a list around it all. Good answers, too, may bear a "message".
 */
export function readRefusal(answer: unknown, status: number, secret: string): ErrorFields | undefined {
  const json: unknown = Array.isArray(answer) ? answer[0] : answer
  if (!isJsonObject(json)) return undefined
  if (isJsonObject(json.error)) return errorFields(json.error, status, secret)
  if (status < 300 && Array.isArray(json.choices)) return undefined
  const message = wordsIn(json.error) || wordsIn(json.message) || wordsIn(json.detail)
  return message ? errorFields({ ...json, message }, status, secret) : undefined
}

/** A refused field is told in a list, with its place. What stands there, too, may be the mail itself, and is left out. */
function wordsIn(value: unknown): string {
  if (typeof value === 'string') return value
  if (isJsonObject(value)) return wordsIn(value.detail)
  return Array.isArray(value) ? value.filter(isJsonObject).map(describeField).join('; ') : ''
}

function describeField({ loc, msg }: JsonObject): string {
  return `${Array.isArray(loc) ? loc.join('.') : 'request'}: ${msg}`
}
