import { cutText } from './text.ts'

const MAX_SERVER_TEXT_CHARS = 200

/** Follows the sentence about a failure, where the server gave a reason. */
export function serverSaid(text = ''): string {
  const said = text.trim()
  return said && ` The server said: ${cutText(said, MAX_SERVER_TEXT_CHARS)}`
}
