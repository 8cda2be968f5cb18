import type { PushChannel, Pushes } from '../../bridge/channels.ts'
import type { Schema } from '../../shared/validation.ts'
import { requestDoor } from '../requests/request-door.ts'
import type { RequestSender } from '../shell/trusted-ipc.ts'
import { describeAiError, friendlyMessage } from './errors.ts'

/** Takes schemas made by `payload`, which word their own refusals. */
export const register = requestDoor({
  tag: 'ai',
  unexpected: friendlyMessage,
  refusal: (_channel, { issues }) => issues[0]?.message ?? 'Invalid request: malformed payload',
  loggable: describeAiError
})

type NamedSchema<Value> = readonly [what: string, schema: Schema<Value>]

/** A request's arguments, each with the word that a refusal calls it by. */
export function payload<Values extends readonly unknown[]>(
  ...named: { readonly [Index in keyof Values]: NamedSchema<Values[Index]> }
): Schema<Values> {
  return {
    safeParse(args) {
      const values: unknown[] = []
      for (const [index, [what, schema]] of named.entries()) {
        const result = schema.safeParse(Array.isArray(args) ? args[index] : undefined)
        if (!result.success) {
          const { path, message } = result.error.issues[0] ?? { path: [], message: 'malformed payload' }
          const place = path.length === 0 ? '' : ` at ${path.map(String).join('.')}`
          return { success: false, error: { issues: [{ path: [], message: `Invalid ${what}${place}: ${message}` }] } }
        }
        values.push(result.data)
      }
      return { success: true, data: values as readonly unknown[] as Values }
    }
  }
}

/** The `emit` of a streamed run: its events go to the page that asked alone, and the run ends with that page. */
export function eventsTo<Channel extends PushChannel>(
  page: RequestSender['sender'],
  channel: Channel,
  cancel: () => void
): (event: Pushes[Channel]) => void {
  return (event) => (page.isDestroyed() ? cancel() : page.send(channel, event))
}
