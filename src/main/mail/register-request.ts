import type { RequestChannel, Requests } from '../../bridge/channels.ts'
import { isUserFacingError } from '../../shared/user-facing-error.ts'
import type { RequestSender, TrustedIpc } from '../shell/trusted-ipc.ts'

const GENERIC_ERROR = 'Something went wrong. Please try again.'

const MAX_CAUSES = 3

/** What servers and libraries put on their errors to say more than the message does. */
const LOGGED_FIELDS = ['code', 'responseCode', 'responseText', 'serverResponseCode', 'response', 'command'] as const

type Answer<Channel extends RequestChannel> = ReturnType<Requests[Channel]>

/** Gets what the page sent, unchecked, and the page itself. */
export type MailRequestHandler<Channel extends RequestChannel> = (
  args: readonly unknown[],
  page: RequestSender['sender']
) => Answer<Channel> | Promise<Answer<Channel>>

/** Of a failure the page hears one sentence; the log has the rest. */
export function register<Channel extends RequestChannel>(
  ipc: TrustedIpc,
  channel: Channel,
  handler: MailRequestHandler<Channel>
): void {
  ipc.handle(channel, async ({ sender }, ...args) => {
    try {
      return await handler(args, sender)
    } catch (error) {
      console.error(`[mail] ${channel} failed:`, describeError(error))
      throw new Error(isUserFacingError(error) ? error.message : GENERIC_ERROR)
    }
  })
}

/** An error with all that helps to find its cause, and nothing else of what it carries. */
export function describeError(error: unknown, causes = MAX_CAUSES): unknown {
  if (typeof error === 'string') return error
  if (!(error instanceof Error)) return 'non-Error value thrown'
  const fields: Partial<Record<string, unknown>> = { ...error }
  const details = LOGGED_FIELDS.map((name) => [name, fields[name]] as const).filter(
    ([, value]) => typeof value === 'string' || typeof value === 'number'
  )
  return {
    name: error.name,
    message: error.message,
    ...Object.fromEntries(details),
    stack: error.stack,
    ...(error.cause !== undefined && causes > 0 && { cause: describeError(error.cause, causes - 1) })
  }
}
