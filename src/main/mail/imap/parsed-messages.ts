import type { MissedReason } from '../../../bridge/mail.ts'
import type { MailMessage } from '../../../shared/mail-message.ts'
import { MAX_MESSAGE_BYTES } from '../limits.ts'
import { parsers } from '../parsing/parser-pool.ts'
import { UnreadableMessage } from '../parsing/parser-thread.ts'
import type { MessageSource } from './fetch-messages.ts'
import type { FolderLine } from './folder-line.ts'

/** The download waits when it is this far ahead of the parsers. */
const MAX_UNPARSED_BYTES = 8 * 1024 * 1024

/** The messages of one download, which are parsed while the next ones come. */
export class ParsedMessages {
  /** By UID: the message, or why it was passed over. */
  readonly done = new Map<number, MailMessage | MissedReason>()
  readonly line: FolderLine
  private readonly parsing = new Map<number, Promise<void>>()
  private unparsedBytes = 0
  private failure: { readonly error: unknown } | undefined

  constructor(line: FolderLine) {
    this.line = line
  }

  /** Whether it was added, be it parsed by now or not. */
  has(uid: number): boolean {
    return this.parsing.has(uid)
  }

  passOver(uid: number, reason: MissedReason): void {
    this.done.set(uid, reason)
  }

  /** Resolves when there is room for another. */
  async add(item: MessageSource): Promise<void> {
    const bytes = item.source.byteLength
    this.unparsedBytes += bytes
    this.parsing.set(
      item.uid,
      this.parse(item).finally(() => {
        this.unparsedBytes -= bytes
      })
    )
    if (this.unparsedBytes > MAX_UNPARSED_BYTES) await Promise.all(this.parsing.values())
  }

  /** Waits for all that were added. Fails when one could not be parsed through no fault of its own. */
  async settled(): Promise<void> {
    await Promise.all(this.parsing.values())
    if (this.failure) throw this.failure.error
  }

  /** A message that can't be read must not keep the rest of its folder from arriving: it is passed over. */
  private async parse({ uid, source, flags, internalDate }: MessageSource): Promise<void> {
    const { session, path, uidValidity } = this.line
    try {
      if (source.byteLength > MAX_MESSAGE_BYTES) throw new UnreadableMessage('it is larger than the server said')
      const message = await parsers.read('message', source, {
        accountId: session.account.id,
        folder: path,
        uid,
        uidValidity,
        flags: [...flags],
        selfEmail: session.account.email,
        ...(internalDate !== undefined && { internalDate: new Date(internalDate).getTime() })
      })
      this.done.set(uid, message)
    } catch (error) {
      if (error instanceof UnreadableMessage) {
        console.warn(`[imap] could not parse uid ${uid} in "${path}": ${error.message}`)
        this.passOver(uid, 'unusable')
      } else {
        this.failure ??= { error }
      }
    }
  }
}
