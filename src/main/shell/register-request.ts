import { GENERIC_ERROR } from '../requests/describe-error.ts'
import { requestDoor } from '../requests/request-door.ts'

/** The system's own words about a link or a window are the best there are, and hold no secret. */
export const register = requestDoor({
  tag: 'system',
  unexpected: (error) => (error instanceof Error ? error.message : GENERIC_ERROR),
  refusal: (_channel, { issues }) => issues[0]?.message ?? GENERIC_ERROR
})
