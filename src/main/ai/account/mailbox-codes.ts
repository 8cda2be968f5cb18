import { setTimeout as sleep } from 'node:timers/promises'
import type { MailAccount } from '../../../shared/mail-account.ts'
import { usesOAuth } from '../../accounts/account-record.ts'
import { Deadline } from '../../deadline.ts'
import type { ArrivalMark } from '../../mail/imap/arrivals.ts'
import type { ImapService } from '../../mail/imap/imap-service.ts'
import { logAiError } from '../errors.ts'
import { untilAborted } from './cancellation.ts'
import { codeIn } from './code-mail.ts'

const CODE_WAIT = { pollMs: 3000, timeoutMs: 120_000, markMs: 15_000 }

export interface FoundCode {
  readonly code: string
  readonly path: string
  readonly uid: number
}

/**
 * Reads sign-in codes from a mailbox. Each read waits its turn behind the account's other work, which is long for a
 * mailbox that was just added; so every wait here ends with its time or its signal, whatever the read does.
 */
export class ImapMailboxCodes {
  private readonly imap: ImapService
  private readonly wait: typeof CODE_WAIT

  constructor(imap: ImapService, wait = CODE_WAIT) {
    this.imap = imap
    this.wait = wait
  }

  /** Where the mailbox ends now. Null when it can't be read here, or not in time. */
  async mark(account: MailAccount, signal: AbortSignal): Promise<readonly ArrivalMark[] | null> {
    if (!isReadable(account)) return null
    try {
      return await within(this.wait.markMs, signal, () => this.imap.arrivalMarks(account.id))
    } catch (error) {
      logAiError('could not check the mailbox before asking for a sign-in code', error)
      return null
    }
  }

  /** Null when the mail doesn't come in time. */
  waitForCode(accountId: string, marks: readonly ArrivalMark[], reference: string, signal: AbortSignal) {
    return within(this.wait.timeoutMs, signal, async (over): Promise<FoundCode> => {
      for (;;) {
        const found = await this.find(accountId, marks, reference).catch((error: unknown) =>
          logAiError('could not read the mailbox for the sign-in code', error)
        )
        if (found) return found
        await sleep(this.wait.pollMs, undefined, { signal: over })
      }
    })
  }

  /** The user has no need to look at a code that has been used. */
  markRead(accountId: string, { path, uid }: FoundCode): void {
    this.imap
      .setFlags(accountId, path, [uid], { seen: true })
      .catch((error: unknown) => logAiError('could not mark the sign-in code email read', error))
  }

  private async find(accountId: string, marks: readonly ArrivalMark[], reference: string): Promise<FoundCode | null> {
    for (const mark of marks) {
      for (const arrival of await this.imap.arrivals(accountId, mark)) {
        const code = codeIn(arrival, reference)
        if (code) return { code, path: mark.path, uid: arrival.uid }
      }
    }
    return null
  }
}

function isReadable(account: MailAccount): boolean {
  const { provider, mailTransport } = account
  return provider !== 'demo' && mailTransport !== 'gmail-api' && !(provider === 'gmail' && usesOAuth(account))
}

async function within<Result>(
  ms: number,
  signal: AbortSignal,
  work: (over: AbortSignal) => Promise<Result>
): Promise<Result | null> {
  const deadline = new Deadline(ms)
  const over = AbortSignal.any([signal, deadline.signal])
  try {
    return await untilAborted(over, work(over))
  } finally {
    deadline.disarm()
  }
}
