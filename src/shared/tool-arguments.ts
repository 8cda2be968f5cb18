import { z } from 'zod'
import type { ValidationFailure } from './validation.ts'

// An AI model writes these: it may give numbers as text and text as numbers, but nothing else is let through.

export const MAX_SEARCH_TEXT_CHARS = 200
export const MAX_DAY_CHARS = 40

export function textArgument(maxChars: number) {
  return z.union([z.string(), z.number().transform(String)]).pipe(z.string().max(maxChars))
}

export const flagArgument = z.union([z.boolean(), z.enum(['true', 'false']).transform((value) => value === 'true')])

/** The first thing that is wrong, in words for the model that wrote it. */
export function invalidArguments(tool: string, { issues: [issue] }: ValidationFailure): string {
  const place = issue?.path.length ? ` (${issue.path.join('.')})` : ''
  return `Invalid ${tool} arguments${place}: ${issue?.message || 'malformed'}.`
}
