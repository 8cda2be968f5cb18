import { ALL_MAIL } from '../../../shared/gmail-labels.ts'
import { MAX_MESSAGE_BYTES } from '../limits.ts'
import { type GmailHttpError, mayBeMessagesFault } from './gmail-errors.ts'
import type { GmailSession } from './gmail-session.ts'
import { listMessages } from './list-messages.ts'
import { readSource } from './read-message.ts'

/** The other message may be a refused one, too. */
const MAX_TRIALS = 3

/**
 * Tells a message that Google won't hand out from an outage. The one must not keep its folder empty for good;
 * passing over mail in the other would lose it.
 */
export class RefusedMessages {
  private readonly session: GmailSession
  private readonly ids = new Set<string>()
  private readonly undecided = new Map<string, GmailHttpError>()

  constructor(session: GmailSession) {
    this.session = session
  }

  /** Nothing in place of what Google refuses to tell of the message. */
  async unlessRefused<Result>(id: string, reading: Promise<Result>): Promise<Result | undefined> {
    try {
      return await reading
    } catch (error) {
      if (!mayBeMessagesFault(error)) throw error
      this.ids.add(id)
      this.undecided.set(id, error)
      return undefined
    }
  }

  /**
   * Answers the refusals since the last call, once Google has handed out another message after them: the one named,
   * which it has given before, or one of the mailbox's newest. Fails with the first of them when it doesn't.
   */
  async passOver(givenId: string | undefined): Promise<[id: string, error: GmailHttpError][]> {
    const refusals = [...this.undecided]
    this.undecided.clear()
    const [first] = refusals
    if (!first) return []
    for (const id of givenId === undefined ? await this.otherIds() : [givenId]) {
      const source = await readSource(this.session, id, MAX_MESSAGE_BYTES).catch(() => undefined)
      if (source) return refusals
    }
    throw first[1]
  }

  private async otherIds(): Promise<string[]> {
    const { messages } = await listMessages(this.session, ALL_MAIL, this.ids.size + MAX_TRIALS)
    return messages
      .map(({ id }) => id)
      .filter((id) => !this.ids.has(id))
      .slice(0, MAX_TRIALS)
  }
}
