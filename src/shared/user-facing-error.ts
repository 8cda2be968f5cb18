/** A failure whose message is written for the user and reaches the screen unchanged. */
export class UserFacingError extends Error {
  readonly userFacing = true

  constructor(message: string, options?: { cause?: unknown }) {
    super(message, options)
    this.name = 'UserFacingError'
  }
}

/** The flag decides, not the class: an error may come from another copy of this module. */
export function isUserFacingError(value: unknown): value is UserFacingError {
  return value instanceof Error && 'userFacing' in value && value.userFacing === true
}
