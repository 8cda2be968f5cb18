import type { Schema } from '../../shared/validation.ts'

// What stands in a registration where a tuple of schemas doesn't fit.

export const NO_ARGUMENTS: Schema<readonly []> = { safeParse: () => ({ success: true, data: [] }) }

/** The service takes anything, checks it itself and has its own words for what is wrong. */
export const CHECKED_BY_SERVICE: Schema<readonly unknown[]> = {
  safeParse: (args) => ({ success: true, data: listOf(args) })
}

/** For a request of one argument whose refusal doesn't name the argument's place. */
export function oneArgument<Value>(schema: Schema<Value>): Schema<readonly [Value]> {
  return {
    safeParse(args) {
      const result = schema.safeParse(listOf(args)[0])
      return result.success ? { success: true, data: [result.data] } : result
    }
  }
}

/** For a request of several forms. A union would word its refusal for all of them at once. */
export function byForm<Args>(choose: (args: readonly unknown[]) => Schema<Args>): Schema<Args> {
  return { safeParse: (args) => choose(listOf(args)).safeParse(args) }
}

function listOf(args: unknown): readonly unknown[] {
  return Array.isArray(args) ? args : []
}
