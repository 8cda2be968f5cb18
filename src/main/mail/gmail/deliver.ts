/*
 * Composes a message and posts it to Gmail, as JSON up to 5,000,000 bytes and as a multipart
 * upload beyond. With a thread id it goes into that conversation first, and once more without one
 * if Gmail answers 404. The raw copy is returned next to the result.
 */
import { randomUUID } from 'node:crypto'
import { UserFacingError } from '../../../shared/user-facing-error.ts'
import type { Delivery } from '../mail-transport.ts'
import { composeMessage, type OutgoingMessage } from '../message/compose.ts'
import { messageRef, nativeId } from './api-schemas.ts'
import { Upload } from './gmail-client.ts'
import { isHttpError, UNCERTAIN_SEND_MESSAGE } from './gmail-errors.ts'
import { checked, type GmailSession } from './gmail-session.ts'

/** The API takes larger messages as an upload only. */
const MAX_JSON_MESSAGE_BYTES = 5_000_000

/** Sends a message. Google hands it to the hidden recipients, too, and files the copy in Sent. */
export async function deliver(
  session: GmailSession,
  message: OutgoingMessage,
  now: number,
  gmailThreadId?: string
): Promise<Delivery> {
  const { messageId, recipients, sentCopy } = await composeMessage(session.account, message, now)
  const sent =
    gmailThreadId === undefined
      ? post(session, sentCopy)
      : post(session, sentCopy, { threadId: checked(nativeId, gmailThreadId) }).catch((error: unknown) => {
          // The conversation has been deleted, and nothing was sent.
          if (isHttpError(error, 404)) return post(session, sentCopy)
          throw error
        })

  // Gmail has taken the request by now. An answer without a usable id therefore counts as
  // uncertain, not as failed, which would invite a second send.
  const answer = messageRef.safeParse(await sent)
  if (!answer.success) throw new UserFacingError(UNCERTAIN_SEND_MESSAGE)
  return {
    result: { messageId, accepted: recipients, rejected: [], gmailMessageId: answer.data.id },
    raw: sentCopy
  }
}

function post(session: GmailSession, message: Buffer, metadata: { readonly threadId?: string } = {}): Promise<unknown> {
  // The limit counts raw bytes; base64url makes 6,666,667 characters out of 5,000,000.
  const body =
    message.byteLength > MAX_JSON_MESSAGE_BYTES
      ? messageUpload(metadata, message)
      : { raw: message.toString('base64url'), ...metadata }
  return session.post('/messages/send', { body, sending: true })
}

function messageUpload(metadata: object, message: Uint8Array): Upload {
  const boundary = randomUUID()
  // The two empty strings at the end give the line break and the blank line that close the part's
  // headers.
  const head = [
    `--${boundary}`,
    'Content-Type: application/json; charset=UTF-8',
    '',
    JSON.stringify(metadata),
    `--${boundary}`,
    'Content-Type: message/rfc822',
    '',
    ''
  ]
  return new Upload(`multipart/related; boundary=${boundary}`, [
    Buffer.from(head.join('\r\n')),
    message,
    Buffer.from(`\r\n--${boundary}--\r\n`)
  ])
}
