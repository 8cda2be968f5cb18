/*
 * Runs the Gmail operations of each account as queued tasks. Public methods wrap a helper such as
 * syncFolder or moveMessages in a task and hand it to run, which waits for the lane, loads the
 * account and credential, builds a GmailSession and turns failures into messages for the user. A
 * task remembers its account's epoch when it is queued; disconnect raises that epoch and aborts
 * what is running, so neither a waiting nor a running task carries on over a replaced connection.
 * The GmailClient is shared by all lanes, and with it the quota of each account.
 */
import { setTimeout as sleep } from 'node:timers/promises'
import type {
  FetchOlderRequest,
  FetchOlderResult,
  FlagChange,
  MessageReference,
  MoveRequest,
  RsvpStatus,
  SyncRequest,
  SyncResult
} from '../../../bridge/mail.ts'
import { ACCOUNT_REMOVED } from '../../../shared/account-gone.ts'
import { type MailAddress, sameEmail } from '../../../shared/email-address.ts'
import type { MailAccount } from '../../../shared/mail-account.ts'
import type { CalendarInvite, MailFolder } from '../../../shared/mail-message.ts'
import { UserFacingError } from '../../../shared/user-facing-error.ts'
import type { AccountService } from '../../accounts/account-service.ts'
import type { MailCredential } from '../../accounts/credentials.ts'
import { AccountQueues } from '../account-queues.ts'
import { GONE_MESSAGE } from '../failures.ts'
import { DEFAULT_SYNC_LIMITS, type SyncLimits } from '../limits.ts'
import type { Delivery, GmailApi, OutgoingMail } from '../mail-transport.ts'
import type { OutgoingMessage } from '../message/compose.ts'
import { invitationReply } from '../message/invitation-reply.ts'
import { profileSchema } from './api-schemas.ts'
import { changeLabels } from './change-labels.ts'
import { deliver } from './deliver.ts'
import { GROUP_UNITS } from './download-messages.ts'
import { emptyPage, fetchOlder } from './fetch-older.ts'
import { fetchSource } from './fetch-source.ts'
import { GmailClient } from './gmail-client.ts'
import { CANCELLED_MESSAGE, GMAIL_LOGIN_FAILED_MESSAGE, toUserFacingGmailError } from './gmail-errors.ts'
import { KEEP_FREE } from './gmail-quota.ts'
import { GmailSession } from './gmail-session.ts'
import { listFolders } from './list-folders.ts'
import { moveMessages } from './move-messages.ts'
import { syncFolder } from './sync-folder.ts'

const REQUEST_TIMEOUT_MS = 60_000
const MAX_CHANGES_PER_SYNC = 50

export interface GmailApiOptions {
  readonly fetch?: typeof fetch
  /** The time that sent mail carries. */
  readonly now?: () => number
  /** How long a request may stand still. */
  readonly timeoutMs?: number
  readonly limits?: Partial<SyncLimits>
}

type Task<Result> = (session: GmailSession) => Promise<Result>

interface TaskOptions {
  /** Given where the account isn't stored yet, or a request has asked for its credential already. */
  readonly supplied?: { readonly account: MailAccount; readonly credential: MailCredential }
  /**
   * Left out, the task goes to the mailbox lane and waits its turn behind syncs, moves and flag
   * changes.
   */
  readonly lane?: Lane
  /**
   * The caller's own way to cancel; it stops this one task, while a disconnect stops all that the
   * account has running.
   */
  readonly signal?: AbortSignal | undefined
}

type Lane = 'mailbox' | 'send' | 'attachment'

/**
 * Reads and writes Gmail mailboxes over the Gmail API. Each account has three lanes, so that neither a message
 * on its way out nor an attachment waits for a long sync; all of them share its quota.
 */
export class GmailApiService implements GmailApi {
  private readonly accounts: Pick<AccountService, 'get' | 'getCredentials'>
  private readonly client: GmailClient
  private readonly now: () => number
  private readonly limits: SyncLimits
  /**
   * Tasks of one account run in turn within a lane but may overlap across lanes, which is why
   * active holds a set of controllers per account.
   */
  private readonly lanes: Readonly<Record<Lane, AccountQueues>> = {
    mailbox: new AccountQueues(),
    send: new AccountQueues(),
    attachment: new AccountQueues()
  }
  /** What each account has running, to be stopped when its connection is. */
  private readonly active = new Map<string, Set<AbortController>>()
  /** Raised when an account's connection is replaced: what was asked for before then must not run. */
  private readonly epochs = new Map<string, number>()
  /**
   * Ids are only ever added, so a removed id stays refused for as long as this service lives.
   */
  private readonly removed = new Set<string>()

  constructor(accounts: Pick<AccountService, 'get' | 'getCredentials'>, options: GmailApiOptions = {}) {
    this.accounts = accounts
    this.client = new GmailClient(options.fetch ?? fetch, options.timeoutMs ?? REQUEST_TIMEOUT_MS)
    this.now = options.now ?? Date.now
    // Later spreads win: the cap of 50 replaces the default maxIncremental, and a value in
    // options.limits replaces both.
    this.limits = { ...DEFAULT_SYNC_LIMITS, maxIncremental: MAX_CHANGES_PER_SYNC, ...options.limits }
  }

  /**
   * Takes the account and credential as given, since the account may not be stored yet. The
   * profile's address decides: a working login to another mailbox still fails.
   */
  verify(account: MailAccount, credential: MailCredential): Promise<void> {
    const check: Task<void> = async (session) => {
      const { emailAddress } = await session.get(profileSchema, '/profile')
      if (sameEmail(emailAddress, account.email)) return
      throw new UserFacingError('Google signed in to a different email account. Reconnect the account.')
    }
    return this.run(account.id, 'Signing in to Gmail', check, { supplied: { account, credential } })
  }

  listFolders(accountId: string): Promise<MailFolder[]> {
    return this.run(accountId, 'Loading Gmail folders', listFolders)
  }

  sync(request: SyncRequest): Promise<SyncResult> {
    return this.run(request.accountId, 'Syncing Gmail', (session) => syncFolder(session, request))
  }

  async fetchOlder(request: FetchOlderRequest): Promise<FetchOlderResult> {
    const { accountId, idle } = request
    // An idle request never waits here: if the quota lacks KEEP_FREE.idle units, it gets an empty
    // page marked postponed.
    if (idle && this.client.delayFor(accountId, KEEP_FREE.idle) > 0) return { ...emptyPage(request), postponed: true }
    // Who pages on and on waits here, not in the queue, where new mail would wait with them.
    const delay = this.client.delayFor(accountId, KEEP_FREE.listing + GROUP_UNITS)
    // The delay is only measured, not reserved; the requests reserve their own units later. An
    // unreferenced timer doesn't keep the process running.
    if (delay > 0) await sleep(delay, undefined, { ref: false })
    return this.run(accountId, 'Loading older Gmail messages', (session) => fetchOlder(session, request))
  }

  async fetchSource(message: MessageReference, maxBytes: number, signal?: AbortSignal): Promise<Uint8Array> {
    // Without a Gmail id there is nothing to ask for, so this fails before taking a place in the
    // queue.
    if (!message.gmailMessageId) throw new UserFacingError(GONE_MESSAGE)
    const download: Task<Uint8Array> = (session) => fetchSource(session, message, maxBytes)
    try {
      return await this.run(message.accountId, 'Opening a Gmail attachment', download, { lane: 'attachment', signal })
    } catch (error) {
      // Once the caller has cancelled, whatever error came out is reported as a cancellation. A
      // disconnect doesn't touch this signal, so its error passes unchanged.
      throw signal?.aborted ? new UserFacingError(CANCELLED_MESSAGE) : error
    }
  }

  async setFlags(
    accountId: string,
    _folder: string,
    gmailMessageIds: readonly string[],
    { seen, flagged }: FlagChange
  ): Promise<void> {
    // Gmail marks unread rather than read, so seen is inverted: { seen: true, flagged: true } adds
    // STARRED and removes UNREAD. An undefined flag leaves its label alone.
    const change = {
      addLabelIds: [...(seen === false ? ['UNREAD'] : []), ...(flagged === true ? ['STARRED'] : [])],
      removeLabelIds: [...(seen === true ? ['UNREAD'] : []), ...(flagged === false ? ['STARRED'] : [])]
    }
    // With no messages or no label to change, it returns without queueing or sending a request.
    if (gmailMessageIds.length === 0 || change.addLabelIds.length + change.removeLabelIds.length === 0) return
    await this.run(accountId, 'Updating Gmail messages', (session) => changeLabels(session, gmailMessageIds, change))
  }

  async move(request: MoveRequest): Promise<void> {
    if (!request.gmailMessageIds?.length) return
    await this.run(request.accountId, 'Moving Gmail messages', (session) => moveMessages(session, request))
  }

  send(account: MailAccount, credential: MailCredential, mail: OutgoingMail): Promise<Delivery> {
    return this.deliver(account, credential, mail, mail.gmailThreadId)
  }

  async sendInviteReply(
    account: MailAccount,
    credential: MailCredential,
    invite: CalendarInvite,
    status: RsvpStatus,
    attendee: MailAddress = { name: account.displayName, email: account.email }
  ): Promise<Delivery> {
    // The reply is composed now, but deliver reads the clock again when the message's turn comes.
    // No thread id is passed.
    return this.deliver(account, credential, invitationReply(invite, status, attendee, this.now()))
  }

  /** Rises as long as something moves between the account and Google. */
  piecesMoved(accountId: string): number {
    return this.client.piecesMoved(accountId)
  }

  async disconnect(accountId: string): Promise<void> {
    // The epoch rises before the abort, so code woken by the abort already finds itself outdated.
    // Waiting tasks have no controller yet; the epoch alone stops them.
    this.epochs.set(accountId, this.epochOf(accountId) + 1)
    for (const controller of this.active.get(accountId) ?? []) controller.abort()
  }

  async removeAccount(accountId: string): Promise<void> {
    // Marked first, so that stopped tasks report the removal and not a mere cancellation. The
    // quota is dropped last.
    this.removed.add(accountId)
    await this.disconnect(accountId)
    this.client.forget(accountId)
  }

  async shutdown(): Promise<void> {
    // Accounts with something running are enough: a task waits only behind a running one, and the
    // raised epoch refuses it too.
    await Promise.all([...this.active.keys()].map((accountId) => this.disconnect(accountId)))
  }

  private deliver(
    account: MailAccount,
    credential: MailCredential,
    message: OutgoingMessage,
    threadId?: string
  ): Promise<Delivery> {
    const send: Task<Delivery> = async (session) => {
      // The result isn't used. The lookup happens when the message's turn comes, and if it throws,
      // nothing is sent.
      this.accounts.get(account.id)
      return deliver(session, message, this.now(), threadId)
    }
    return this.run(account.id, 'Sending the Gmail message', send, { supplied: { account, credential }, lane: 'send' })
  }

  /** Runs a task when the earlier ones of its lane are done; its failures come as sentences for the user. */
  private run<Result>(
    accountId: string,
    action: string,
    task: Task<Result>,
    { supplied, lane = 'mailbox', signal }: TaskOptions = {}
  ): Promise<Result> {
    // As it is now, not when the task's turn comes: a reconnect in between ends the task.
    const epoch = this.epochOf(accountId)
    const assertActive = () => this.assertActive(accountId, epoch)
    return this.lanes[lane].enqueue(accountId, async () => {
      // Registered before the first check, so a disconnect also reaches a task that is still
      // loading its credential.
      const controller = this.begin(accountId)
      try {
        // Stops a task that was overtaken while it waited: queued at epoch 0, it finds epoch 1
        // after a disconnect and throws.
        assertActive()
        if (signal?.aborted) throw new UserFacingError(CANCELLED_MESSAGE)
        const account = supplied?.account ?? this.accounts.get(accountId)
        const credential = supplied?.credential ?? (await this.accounts.getCredentials(accountId))
        // Checked again because loading the credential may have taken a while, and the connection
        // may have been replaced meanwhile.
        assertActive()
        // A plain string carries no access token, which the Gmail client needs for its
        // Authorization header.
        if (typeof credential === 'string') throw new UserFacingError(GMAIL_LOGIN_FAILED_MESSAGE)
        // One object serves the whole task, because GmailClient.request writes a renewed
        // credential back into it. Its signal fires on a disconnect or on the caller's own
        // cancellation.
        const caller = {
          accountId,
          credential,
          signal: signal ? AbortSignal.any([controller.signal, signal]) : controller.signal,
          assertActive,
          // Looks only at the task's own lane: a waiting letter doesn't make a sync count as
          // awaited.
          isAwaited: () => this.lanes[lane].hasWaiting(accountId)
        }
        const result = await task(new GmailSession(account, this.limits, this.client, caller))
        // What was sent stays sent, whatever has become of the account since.
        if (lane !== 'send') assertActive()
        return result
      } catch (error) {
        throw toUserFacingGmailError(error, action)
      } finally {
        // Runs on success and failure alike; otherwise the controller would stay in active after
        // its task had ended.
        this.end(accountId, controller)
      }
    })
  }

  private begin(accountId: string): AbortController {
    const controller = new AbortController()
    const running = this.active.get(accountId) ?? new Set()
    this.active.set(accountId, running.add(controller))
    return controller
  }

  private end(accountId: string, controller: AbortController): void {
    const running = this.active.get(accountId)
    running?.delete(controller)
    // Empty sets are dropped, so the keys of active are just the accounts with a running task.
    if (running?.size === 0) this.active.delete(accountId)
  }

  private assertActive(accountId: string, epoch: number): void {
    // Removal is tested before the epoch, since removeAccount changes both and the user should
    // learn of the removal.
    if (this.removed.has(accountId)) throw new UserFacingError(ACCOUNT_REMOVED)
    if (this.epochOf(accountId) !== epoch) throw new UserFacingError(CANCELLED_MESSAGE)
  }

  private epochOf(accountId: string): number {
    // An account that was never disconnected has no entry and counts as epoch 0.
    return this.epochs.get(accountId) ?? 0
  }
}
