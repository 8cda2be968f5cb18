/*
 * Runs mail operations on IMAP servers, one at a time for each account. A public method hands its
 * work to `run`, which waits for the account's turn in the queue; `withConnection` then takes the
 * pooled client or signs in, and repeats the work once if the connection broke. The pool, the
 * known folders and the refused tokens are kept by account id. `verify`, `disconnect`,
 * `dropConnections` and `shutdown` work outside the queue, so they can meet an operation that is
 * still running.
 */
import type { ImapFlow } from 'imapflow'
import type {
  FetchOlderRequest,
  FetchOlderResult,
  FlagChange,
  MessageReference,
  MoveRequest,
  SyncRequest,
  SyncResult
} from '../../../bridge/mail.ts'
import { ACCOUNT_REMOVED } from '../../../shared/account-gone.ts'
import { OAUTH_IMAP_LOGIN_FAILED_MESSAGE } from '../../../shared/login-failures.ts'
import type { MailAccount } from '../../../shared/mail-account.ts'
import type { MailFolder } from '../../../shared/mail-message.ts'
import { UserFacingError } from '../../../shared/user-facing-error.ts'
import { usesOAuth } from '../../accounts/account-record.ts'
import type { AccountService } from '../../accounts/account-service.ts'
import { type MailCredential, withRenewal } from '../../accounts/credentials.ts'
import { Refusals } from '../../accounts/refusals.ts'
import { AccountQueues } from '../account-queues.ts'
import { DEFAULT_SYNC_LIMITS, type SyncLimits } from '../limits.ts'
import type { MailTransport } from '../mail-transport.ts'
import { AccountFolders } from './account-folders.ts'
import { appendToSent } from './append-to-sent.ts'
import { type Arrival, type ArrivalMark, arrivalMarks, arrivals } from './arrivals.ts'
import { againIfFolderChanged } from './fetch-messages.ts'
import { fetchOlder } from './fetch-older.ts'
import { assertNotCancelled, fetchSource } from './fetch-source.ts'
import { findMessage } from './find-message.ts'
import { type CreateImapClient, createImapClient, logoutQuietly } from './imap-client.ts'
import { isConnectionError, isLoginRefused, toUserFacingImapError } from './imap-errors.ts'
import type { ImapSession } from './imap-session.ts'
import { moveMessages } from './move-messages.ts'
import { NetworkWatch } from './network-watch.ts'
import { flagsFor, setFlags } from './set-flags.ts'
import { syncFolder } from './sync-folder.ts'

/**
 * May run twice: after a lost connection `withConnection` calls it again from the start with a new
 * session. What must outlast the first attempt has to live outside of it, as the `transfer` in
 * `move` does.
 */
type Operation<Result> = (session: ImapSession) => Promise<Result>

interface RunOptions {
  /**
   * `run` looks at it only when the operation's turn comes. Work that should stop midway needs the
   * signal itself too.
   */
  readonly signal?: AbortSignal | undefined
}

/**
 * The only way to an IMAP server. Each account has one connection, which is kept and shared, and one queue:
 * its operations never overlap, so the folder that one has open stays open until it is done.
 */
export class ImapService implements MailTransport {
  private readonly accounts: AccountService
  private readonly createClient: CreateImapClient
  private readonly limits: SyncLimits
  /**
   * Holds signed-in clients only: `connect` adds one after a successful login, and `forget` and
   * `disconnect` take it out.
   */
  private readonly clients = new Map<string, ImapFlow>()
  private readonly watch = new NetworkWatch()
  private readonly queues = new AccountQueues()
  /**
   * What is known of the folders outlives a lost connection; `disconnect` drops it.
   */
  private readonly folders = new Map<string, AccountFolders>()
  /**
   * Ids are added and not taken out again, so a removed account stays refused as long as this
   * service lives.
   */
  private readonly removed = new Set<string>()
  /** Kept here and not with the accounts: a mailbox whose IMAP is switched off can still send with its token. */
  private readonly refusedTokens = new Refusals(() => Date.now())
  private readonly connectionListeners: ((accountId: string) => void)[] = []

  constructor(
    accounts: AccountService,
    createClient: CreateImapClient = createImapClient,
    limits: SyncLimits = DEFAULT_SYNC_LIMITS
  ) {
    this.accounts = accounts
    this.createClient = createClient
    this.limits = limits
  }

  listFolders(accountId: string): Promise<MailFolder[]> {
    return this.run(accountId, 'Loading folders', ({ client, folders }) => folders.refresh(client))
  }

  sync(request: SyncRequest): Promise<SyncResult> {
    // The repeat for a changed folder happens inside the operation, so it keeps its turn in the
    // queue and its session.
    return this.run(request.accountId, 'Syncing mail', (session) =>
      againIfFolderChanged(() => syncFolder(session, request, this.limits))
    )
  }

  fetchOlder(request: FetchOlderRequest): Promise<FetchOlderResult> {
    return this.run(request.accountId, 'Loading older mail', (session) =>
      againIfFolderChanged(() => fetchOlder(session, request, this.limits))
    )
  }

  fetchSource(message: MessageReference, maxBytes: number, signal?: AbortSignal): Promise<Uint8Array> {
    // The signal goes in twice: here it stops a running download, and in `run` it keeps a waiting
    // one from starting.
    const download: Operation<Uint8Array> = (session) => fetchSource(session, message, maxBytes, signal)
    return this.run(message.accountId, 'Downloading the attachment', download, { signal })
  }

  async setFlags(
    accountId: string,
    folder: string,
    uids: readonly number[],
    change: FlagChange,
    uidValidity?: number
  ): Promise<void> {
    // With no messages, or a change that comes to no flags either way, nothing is queued and no
    // connection is made.
    if (uids.length === 0 || flagsFor(change, true).length + flagsFor(change, false).length === 0) return
    await this.run(accountId, 'Updating messages', (session) => setFlags(session, folder, uids, change, uidValidity))
  }

  async move(request: MoveRequest): Promise<void> {
    if (request.uids.length === 0) return
    // Made outside the operation, so that a repeat on a new connection still knows what the first
    // attempt had begun and copied. For a resumed move `begun` is true from the start, so
    // `moveMessages` looks for earlier copies first.
    const transfer = { begun: request.resumed === true, copied: new Set<number>(), unmarked: new Set<number>() }
    await this.run(request.accountId, 'Moving messages', (session) => moveMessages(session, request, transfer))
  }

  arrivalMarks(accountId: string): Promise<ArrivalMark[]> {
    return this.run(accountId, 'Checking the mailbox', arrivalMarks)
  }

  arrivals(accountId: string, mark: ArrivalMark): Promise<Arrival[]> {
    return this.run(accountId, 'Reading new mail', (session) => arrivals(session, mark))
  }

  /** Answers why the server refuses the copy, in its words, or nothing. */
  appendToSent(accountId: string, raw: Uint8Array): Promise<string | undefined> {
    return this.run(accountId, 'Saving a copy to Sent', (session) => appendToSent(session, raw))
  }

  findMessage(accountId: string, messageId: string): Promise<MessageReference | undefined> {
    return this.run(accountId, 'Looking for the message', (session) => findMessage(session, messageId))
  }

  /** Tells of each new connection. What the listener asks for comes behind the operation that made it. */
  onConnected(listener: (accountId: string) => void): void {
    this.connectionListeners.push(listener)
  }

  /** Changes as long as the account's server is heard. */
  bytesReceived(accountId: string): number {
    // Answers 0 without a connection. The count belongs to the client, so it can also fall when a
    // new one takes over: compare for change, not for growth.
    return this.clients.get(accountId)?.stats().received ?? 0
  }

  /**
   * Uses a client of its own, outside pool and queue, and takes the account as given, so it also
   * works for one that isn't saved yet.
   */
  async verify(account: MailAccount, credential: MailCredential): Promise<void> {
    const client = this.createClient(account, credential)
    client.on('error', () => {
      // Connecting fails with the same error.
    })
    try {
      await client.connect()
    } catch (error) {
      client.close()
      // A password is a plain string; any other credential carries an access token, and its
      // failures are worded for OAuth.
      throw toUserFacingImapError(error, 'Signing in to the mail server', typeof credential !== 'string')
    }
    await logoutQuietly(client)
  }

  async disconnect(accountId: string): Promise<void> {
    this.folders.delete(accountId)
    // A token that was refused before gets another try after this.
    this.refusedTokens.forget(accountId)
    const client = this.clients.get(accountId)
    if (!client) return
    // Taken out before the logout, so that nobody is handed a client that is about to close.
    this.clients.delete(accountId)
    await logoutQuietly(client)
  }

  /** Lets pending work end, so that what follows signs in with the settings as they are then. */
  reconnect(accountId: string): Promise<void> {
    return this.queues.enqueue(accountId, () => this.disconnect(accountId))
  }

  removeAccount(accountId: string): Promise<void> {
    // Noted at once and not in the queue: operations that wait fail when their turn comes, and a
    // running one has its result discarded. The disconnect itself comes after them.
    this.removed.add(accountId)
    return this.reconnect(accountId)
  }

  /** Connections that slept through a night rarely answer: they are dropped without a word. */
  dropConnections(): void {
    // Closes without a logout, which would wait for an answer. A Map may lose entries while it is
    // being walked through.
    for (const [accountId, client] of this.clients) this.forget(accountId, client)
  }

  async shutdown(): Promise<void> {
    // Goes around the queues, so a long operation doesn't hold up the end.
    await Promise.all([...this.clients.keys()].map((accountId) => this.disconnect(accountId)))
  }

  /** Runs an operation when the account's earlier ones are done; its failures come as sentences for the user. */
  private run<Result>(
    accountId: string,
    action: string,
    operation: Operation<Result>,
    { signal }: RunOptions = {}
  ): Promise<Result> {
    return this.queues.enqueue(accountId, async () => {
      // Stays false until the account has been read, so failures before that are worded as for a
      // password account.
      let oauth = false
      try {
        assertNotCancelled(signal)
        this.assertActive(accountId)
        const account = this.accounts.get(accountId)
        oauth = usesOAuth(account)
        const result = await this.withConnection(account, operation)
        // The account may have been removed while the operation ran; its result must not get out
        // then.
        this.assertActive(accountId)
        return result
      } catch (error) {
        throw toUserFacingImapError(error, action, oauth)
      }
    })
  }

  /**
   * Gives an operation a second attempt, and no third: errors of the repeat go to the caller, as
   * does a failure to make the first connection.
   */
  private async withConnection<Result>(account: MailAccount, operation: Operation<Result>): Promise<Result> {
    const runOn = (client: ImapFlow) => this.watch.during(client, () => operation(this.session(account, client)))
    const client = await this.connection(account.id)
    try {
      return await runOn(client)
    } catch (error) {
      // If the client still works, or the error isn't about the connection, the same would happen
      // again, so it is passed on.
      if (client.usable || !isConnectionError(error)) throw error
      // Out of the pool, so that the next line can't be given the same client.
      this.forget(account.id, client)
    }
    return runOn(await this.connection(account.id))
  }

  private session(account: MailAccount, client: ImapFlow): ImapSession {
    let folders = this.folders.get(account.id)
    if (!folders) {
      folders = new AccountFolders()
      this.folders.set(account.id, folders)
    }
    return {
      account,
      client,
      folders,
      // The session's `client` stays the lost one; the operation has to go on with the client this
      // returns.
      reconnect: () => this.connection(account.id),
      meanwhile: (work) => this.meanwhile(account.id, client, work),
      isAwaited: () => this.queues.hasWaiting(account.id)
    }
  }

  /**
   * The work starts right away, while the current operation still has its turn. What goes into the
   * queue is only its end, which holds back the next operation until the connection is free.
   */
  private meanwhile(accountId: string, client: ImapFlow, work: () => Promise<void>): void {
    if (this.queues.hasWaiting(accountId)) return
    // Caught here, so that a failure neither counts as unhandled nor reaches the queue.
    const ended = this.watch.during(client, work).catch(() => {
      // Whoever needs what it was about asks again, and is told then.
    })
    void this.queues.enqueue(accountId, () => ended)
  }

  private async connection(accountId: string): Promise<ImapFlow> {
    const pooled = this.clients.get(accountId)
    // A pooled client may have died unnoticed, so it is tested before it is handed out.
    if (pooled && (await this.watch.stands(pooled))) return pooled
    if (pooled) this.forget(accountId, pooled)

    const credential = await this.accounts.getCredentials(accountId)
    // Signing in with a token that was already refused is pointless. A different token gets
    // through, and so does the same one after `disconnect`.
    if (typeof credential !== 'string' && this.refusedTokens.has(accountId, credential.accessToken)) {
      throw new UserFacingError(OAUTH_IMAP_LOGIN_FAILED_MESSAGE)
    }
    return withRenewal(credential, isLoginRefused, (current) => this.connect(accountId, current))
  }

  private async connect(accountId: string, credential: MailCredential): Promise<ImapFlow> {
    // Asked again because fetching or renewing the credential takes time, in which the account may
    // have been removed.
    this.assertActive(accountId)
    const account = this.accounts.get(accountId)
    const client = this.createClient(account, credential)
    client.on('close', () => this.forget(accountId, client))
    client.on('error', (error) => {
      // For OAuth accounts a fixed phrase goes into the log in place of the library's message.
      const reason = usesOAuth(account) ? 'secure mail connection failed' : error.message || 'unknown error'
      console.warn(`[imap] connection error for account ${accountId}: ${reason}`)
      this.forget(accountId, client)
    })
    try {
      await client.connect()
    } catch (error) {
      // Closed directly: the client isn't in the pool yet, so `forget` would pass it over.
      client.close()
      if (!isLoginRefused(error)) throw error
      // Refused passwords are noted with the accounts, refused tokens here. Other errors say
      // nothing about the credential and are not noted.
      if (typeof credential === 'string') this.accounts.noteRefused(accountId, credential)
      else this.refusedTokens.note(accountId, credential.accessToken)
      throw error
    }
    this.refusedTokens.forget(accountId)
    this.clients.set(accountId, client)
    for (const listener of this.connectionListeners) listener(accountId)
    return client
  }

  /** Late events of an old connection must not touch the one that took its place. */
  private forget(accountId: string, client: ImapFlow): void {
    if (this.clients.get(accountId) !== client) return
    // Deleted before closing: the `close` event calls this method again and then finds nothing to
    // do.
    this.clients.delete(accountId)
    client.close()
  }

  /**
   * Checked when an operation's turn comes, before signing in and before a result is handed out.
   */
  private assertActive(accountId: string): void {
    if (this.removed.has(accountId)) throw new UserFacingError(ACCOUNT_REMOVED)
  }
}
