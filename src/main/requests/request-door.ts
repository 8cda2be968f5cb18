import type { RequestChannel, Requests } from '../../bridge/channels.ts'
import { isUserFacingError, UserFacingError } from '../../shared/user-facing-error.ts'
import type { Schema, ValidationFailure } from '../../shared/validation.ts'
import type { RequestSender, TrustedIpc } from '../shell/trusted-ipc.ts'
import { describeError } from './describe-error.ts'

/** How a group of requests speaks of what goes wrong. */
export interface RequestGroup {
  /** Leads its lines in the log. */
  readonly tag: string
  /** What the page hears of a failure that wasn't worded for the user. */
  unexpected(error: unknown): string
  /** What the page hears of arguments that the schema refuses. */
  refusal(channel: RequestChannel, failure: ValidationFailure): string
  /** What the log may hold of a failure, for a group whose errors can quote secrets. */
  loggable?(error: unknown): unknown
}

type Answer<Channel extends RequestChannel> = ReturnType<Requests[Channel]>

/** The handler gets the arguments as the schema has cleaned them, and the page that asks. */
export type Register = <Channel extends RequestChannel, Args extends readonly unknown[]>(
  ipc: TrustedIpc,
  channel: Channel,
  schema: Schema<Args>,
  handler: (args: Args, page: RequestSender['sender']) => Answer<Channel> | Promise<Answer<Channel>>
) => void

/** A group's `register`. Nothing runs unchecked, and of a failure the page hears one sentence; the log has the rest. */
export function requestDoor({ tag, unexpected, refusal, loggable = describeError }: RequestGroup): Register {
  return (ipc, channel, schema, handler) => {
    ipc.handle(channel, async ({ sender }, ...args) => {
      try {
        const checked = schema.safeParse(args)
        if (!checked.success) throw new UserFacingError(refusal(channel, checked.error))
        return await handler(checked.data, sender)
      } catch (error) {
        console.error(`[${tag}] ${channel} failed:`, loggable(error))
        throw new Error(isUserFacingError(error) ? error.message : unexpected(error))
      }
    })
  }
}
