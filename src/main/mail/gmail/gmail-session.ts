import type { MailAccount } from '../../../shared/mail-account.ts'
import { UserFacingError } from '../../../shared/user-facing-error.ts'
import type { Schema } from '../../../shared/validation.ts'
import type { SyncLimits } from '../limits.ts'
import { nativeId } from './api-schemas.ts'
import type { GmailCaller, GmailClient, GmailRequest } from './gmail-client.ts'
import { INVALID_RESPONSE_MESSAGE } from './gmail-errors.ts'

/** An account whose task is running, with the API behind it. */
export class GmailSession {
  readonly account: MailAccount
  readonly limits: SyncLimits
  private readonly client: GmailClient
  private readonly caller: GmailCaller

  constructor(account: MailAccount, limits: SyncLimits, client: GmailClient, caller: GmailCaller) {
    this.account = account
    this.limits = limits
    this.client = client
    this.caller = caller
  }

  async get<Output>(
    schema: Schema<Output>,
    path: string,
    options: Pick<GmailRequest, 'maxBytes'> = {}
  ): Promise<Output> {
    return checked(schema, await this.client.request(this.caller, path, options))
  }

  /** How long it takes until the account has so many units of its quota free. */
  delayFor(units: number): number {
    return this.client.delayFor(this.account.id, units)
  }

  /** Whether another task waits for this one to end. */
  isAwaited(): boolean {
    return this.caller.isAwaited()
  }

  post(path: string, options: Pick<GmailRequest, 'body' | 'sending'> = {}): Promise<unknown> {
    return this.client.request(this.caller, path, { ...options, method: 'POST' })
  }
}

/** The id as a part of an address. It may come from the page, which must not choose what is asked for. */
export function messagePath(id: string): string {
  return `/messages/${encodeURIComponent(checked(nativeId, id))}`
}

export function checked<Output>(schema: Schema<Output>, value: unknown): Output {
  const result = schema.safeParse(value)
  if (result.success) return result.data
  throw new UserFacingError(INVALID_RESPONSE_MESSAGE)
}
