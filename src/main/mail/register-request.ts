/*
 * Binds the shared request door to mail: failed validation becomes a readable sentence, an
 * unexpected failure one generic text.
 */
import { formatValidationError } from '../../shared/validation.ts'
import { GENERIC_ERROR } from '../requests/describe-error.ts'
import { requestDoor } from '../requests/request-door.ts'

/** A refusal names the field. */
export const register = requestDoor({
  tag: 'mail',
  unexpected: () => GENERIC_ERROR,
  refusal: (_channel, failure) => formatValidationError(failure, 'Invalid request')
})
