/** What one message may hold. The page says so in a sentence; the main process checks it for certain. */
export const MAX_OUTGOING_SUBJECT_CHARS = 998
/** In each of To, Cc and Bcc. */
export const MAX_RECIPIENTS = 500
export const MAX_RECIPIENT_NAME_CHARS = 500
/** The HTML or the text. */
export const MAX_OUTGOING_BODY_CHARS = 20_000_000

export const UNCONFIRMED_SEND_MESSAGE =
  'The mail server did not confirm whether this message was sent. It may have arrived.'

/** Whether a send that failed with this sentence may have delivered its message all the same. */
export function mayHaveArrived(failure: string): boolean {
  return /^[\w ]+ did not confirm whether this message was sent\./.test(failure)
}
