import { UserFacingError } from './user-facing-error.ts'

/** What a failed validation tells, in the form that the schema library reports it. */
export interface ValidationFailure {
  readonly issues: readonly { readonly path: readonly PropertyKey[]; readonly message: string }[]
}

/** What is asked of the schema library here; its schemas fit as they are. */
export interface Schema<Output> {
  safeParse(
    value: unknown
  ): { readonly success: true; readonly data: Output } | { readonly success: false; readonly error: ValidationFailure }
}

const MAX_REPORTED_ISSUES = 3

/** The value as the schema cleans it, or one sentence for the user about what is wrong with it. */
export function parse<Output>(schema: Schema<Output>, value: unknown, prefix = 'Invalid request'): Output {
  const result = schema.safeParse(value)
  if (result.success) return result.data
  throw new UserFacingError(formatValidationError(result.error, prefix))
}

/** One message for the user: the prefix, then at most three issues, each led by the field's path. */
export function formatValidationError(failure: ValidationFailure, prefix: string): string {
  const issues = failure.issues.slice(0, MAX_REPORTED_ISSUES).map(({ path, message }) => {
    return path.length === 0 ? message : `${path.map(String).join('.')}: ${message}`
  })
  return `${prefix}: ${issues.join('; ')}`
}
