/** What a failed validation tells, in the form that the schema library reports it. */
export interface ValidationFailure {
  readonly issues: readonly { readonly path: readonly PropertyKey[]; readonly message: string }[]
}

const MAX_REPORTED_ISSUES = 3

/** One message for the user: the prefix, then at most three issues, each led by the field's path. */
export function formatValidationError(failure: ValidationFailure, prefix: string): string {
  const issues = failure.issues.slice(0, MAX_REPORTED_ISSUES).map(({ path, message }) => {
    return path.length === 0 ? message : `${path.map(String).join('.')}: ${message}`
  })
  return `${prefix}: ${issues.join('; ')}`
}
