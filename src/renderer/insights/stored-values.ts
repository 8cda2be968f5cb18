import { cutText } from '../../shared/text.ts'

// For values that another version or another device has written, and that may therefore be anything.

export type Fields = Readonly<Record<string, unknown>>

export function isRecord(value: unknown): value is Fields {
  return typeof value === 'object' && value !== null && !Array.isArray(value)
}

export function fieldsOf(value: unknown): Fields {
  return isRecord(value) ? value : {}
}

export function textsIn(value: unknown): readonly string[] {
  return Array.isArray(value) ? value.filter((entry) => typeof entry === 'string') : []
}

export function textUpTo(value: unknown, length: number): string {
  return typeof value === 'string' ? cutText(value, length) : ''
}

export function oneOf<Member>(value: unknown, members: readonly Member[], fallback: Member): Member {
  return members.find((member) => member === value) ?? fallback
}

export function wholeNumber(value: unknown): number {
  return typeof value === 'number' && Number.isInteger(value) && value >= 0 ? value : 0
}

export function timestamp(value: unknown): number | undefined {
  return typeof value === 'number' && Number.isFinite(value) && value >= 0 ? value : undefined
}
