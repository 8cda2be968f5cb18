/*
 * Adds, edits, reconnects and removes mailbox accounts, and hands out what is needed to sign in to
 * them. Records live in one store and passwords or tokens in another, so a save writes the secret
 * first and takes it back if the record can't be written. A change that touches the sign-in goes
 * through three stages: build a candidate record, let the caller's `verify` try it, then look at
 * the stored state again before writing. Between that second look and the write nothing is
 * awaited, so no other call can slip in.
 */
import { randomUUID } from 'node:crypto'
import { once } from 'node:events'
import type { UpdateAccountInput } from '../../bridge/accounts.ts'
import { ACCOUNT_UNKNOWN } from '../../shared/account-gone.ts'
import { nameFromEmail, sameEmail } from '../../shared/email-address.ts'
import { LOGIN_FAILED_MESSAGE } from '../../shared/login-failures.ts'
import type { MailAccount } from '../../shared/mail-account.ts'
import { isImapProvider, PROVIDER_PRESETS, providerLabel } from '../../shared/providers.ts'
import { SIGN_IN_CANCELLED } from '../../shared/sign-in-cancelled.ts'
import { isUserFacingError, UserFacingError } from '../../shared/user-facing-error.ts'
import { parse } from '../../shared/validation.ts'
import type { JsonStore } from '../storage/json-store.ts'
import type { SecretStore } from '../storage/secret-store.ts'
import { addAccountInputSchema, updateAccountInputSchema } from './account-input.ts'
import { accountSchema, oauthTokenKey, passwordKey, sameSignIn, usesOAuth } from './account-record.ts'
import type { MailCredential, OAuthGrant, TokenCredential } from './credentials.ts'
import { Refusals } from './refusals.ts'
import { resolveServers } from './resolve-servers.ts'

const ACCOUNT_DETAILS_PREFIX = 'Check the account details'

export const RECONNECT_GMAIL_MESSAGE =
  'Reconnect this Gmail account in Settings → Account to use the current Gmail API permissions.'

export type AccountsStore = JsonStore<{ accounts: readonly MailAccount[] }>

/** Signs in to the account's servers; rejects with the failure to show. */
export type VerifySignIn = (account: MailAccount, credential: MailCredential) => Promise<void>

/**
 * Clock and ids have defaults. Without `getOAuthAccessToken` password accounts work as usual, but
 * an OAuth account gets an error in place of credentials.
 */
export interface AccountServiceOptions {
  readonly now?: () => number
  readonly newId?: () => string
  /** A current access token of an OAuth account, refreshed where necessary; never the one that was `refused`. */
  readonly getOAuthAccessToken?: (accountId: string, refused?: string) => Promise<string>
}

/**
 * Keeps the mailbox accounts, and beside them each one's password or tokens. Nothing is locked while a
 * server checks a sign-in: what may have changed meanwhile is looked at again afterwards.
 */
export class AccountService {
  private readonly store: AccountsStore
  private readonly secrets: SecretStore
  private readonly now: () => number
  private readonly newId: () => string
  private readonly getOAuthAccessToken: AccountServiceOptions['getOAuthAccessToken']
  /**
   * Wrapped in a function because field initialisers run before the constructor's body: `this.now`
   * has no value yet at this point.
   */
  private readonly refusals = new Refusals(() => this.now())

  constructor(store: AccountsStore, secrets: SecretStore, options: AccountServiceOptions = {}) {
    this.store = store
    this.secrets = secrets
    this.now = options.now ?? Date.now
    this.newId = options.newId ?? randomUUID
    this.getOAuthAccessToken = options.getOAuthAccessToken
  }

  list(): MailAccount[] {
    const stored = this.store.get('accounts')
    if (!Array.isArray(stored)) return []
    // Returning an empty array drops an entry, so one bad record costs only itself. What is kept
    // is the parsed copy, without fields the schema doesn't know.
    return stored.flatMap((entry: unknown, index) => {
      const account = accountSchema.safeParse(entry)
      if (account.success) return [account.data]
      console.warn(`[accounts] ignoring invalid account entry #${index}`)
      return []
    })
  }

  /** The same for the page, which forgets all that it holds of accounts that aren't in the list. */
  listForPage(): MailAccount[] {
    if (this.store.isReadable()) return this.list()
    throw new UserFacingError('The account settings could not be read. Restart the app and try again.')
  }

  /**
   * Serves as a check too: several methods call it after an await just to fail if the account was
   * removed meanwhile.
   */
  get(accountId: string): MailAccount {
    const account = this.list().find(({ id }) => id === accountId)
    if (!account) throw new UserFacingError(ACCOUNT_UNKNOWN)
    return account
  }

  getPassword(accountId: string): string {
    const password = this.secrets.get(passwordKey(accountId))
    if (password) return password
    // Looked up before the keyring is checked, so an account that doesn't exist is reported as
    // unknown and not as lacking a password.
    const { email } = this.get(accountId)
    // While the keyring is away the password is only out of reach, and one entered again couldn't be kept.
    this.secrets.assertEncryptionAvailable()
    throw new UserFacingError(`The saved password for ${email} is missing. Enter it again in Settings → Account.`)
  }

  async getCredentials(accountId: string): Promise<MailCredential> {
    const account = this.get(accountId)
    if (!usesOAuth(account)) {
      const password = this.getPassword(accountId)
      // A password noted as refused fails here with the login message, without another attempt at
      // the server. A different password for the same account is not held back.
      if (this.refusals.has(accountId, password)) throw new UserFacingError(LOGIN_FAILED_MESSAGE)
      return password
    }
    // An OAuth record of Gmail without the `gmail-api` transport can't be used as it stands; the
    // user has to reconnect it.
    if (account.provider === 'gmail' && account.mailTransport !== 'gmail-api') {
      throw new UserFacingError(RECONNECT_GMAIL_MESSAGE)
    }
    return this.tokenCredential(accountId)
  }

  private async tokenCredential(accountId: string, refused?: string): Promise<TokenCredential> {
    if (!this.getOAuthAccessToken) {
      throw new UserFacingError('Mail authorization is unavailable. Restart the app and try again.')
    }
    const accessToken = await this.getOAuthAccessToken(accountId, refused)
    // The account may have been removed while the token was fetched; this throws in that case.
    this.get(accountId)
    // Each credential remembers its own token. If the server refuses token A, `renew` asks for one
    // that isn't A, and the result can in turn be renewed against itself.
    return { accessToken, renew: () => this.tokenCredential(accountId, accessToken) }
  }

  /** For a while, or until the account is saved again, nobody gets this password to sign in with. */
  noteRefused(accountId: string, password: string): void {
    this.refusals.note(accountId, password)
  }

  async add(input: unknown, verify: VerifySignIn): Promise<MailAccount> {
    const { email, displayName, password, provider, username, ...servers } = parse(
      addAccountInputSchema,
      input,
      ACCOUNT_DETAILS_PREFIX
    )
    // Checked before the server is asked, to spare a sign-in that could lead nowhere, and again
    // after it, since another call may have added the address during the wait.
    this.assertNotDuplicate(email)
    const account: MailAccount = {
      id: this.newId(),
      email,
      displayName: displayName || nameFromEmail(email),
      provider,
      ...resolveServers({ provider, ...servers }),
      username: username || email,
      createdAt: this.now()
    }
    await verify(account, password)
    this.assertNotDuplicate(email)
    this.save(account, password)
    return account
  }

  /**
   * Renames are saved at once. Anything that touches the sign-in is checked with the server first,
   * and is given up if the sign-in or password on record changed during that check.
   */
  async update(
    input: unknown,
    verify: VerifySignIn
  ): Promise<{ readonly account: MailAccount; readonly signInChanged: boolean }> {
    const changes = parse(updateAccountInputSchema, input, ACCOUNT_DETAILS_PREFIX)
    const { accountId, password } = changes
    const previous = this.get(accountId)
    const candidate = applyChanges(previous, changes)
    // A password that was entered always goes to the server, even if it equals the saved one.
    if (password === undefined && sameSignIn(previous, candidate)) {
      this.replace(candidate)
      return { account: candidate, signInChanged: false }
    }

    // A saved password was entered for a certain host and must not be sent to another. Port and
    // encryption may change without it: imap.mail.test from 993 to 1993 is no new host.
    const hostChanged = candidate.imap.host !== previous.imap.host || candidate.smtp.host !== previous.smtp.host
    if (hostChanged && password === undefined) throw new UserFacingError('Enter the password for the new server.')
    // Read before the wait, to be compared afterwards. Null on both sides counts as unchanged,
    // which lets a new password replace one that was missing.
    const savedPassword = this.secrets.get(passwordKey(accountId))
    await verify(candidate, password ?? this.getPassword(accountId))

    const current = this.get(accountId)
    if (!sameSignIn(previous, current) || this.secrets.get(passwordKey(accountId)) !== savedPassword) {
      throw new UserFacingError('The account changed while its new settings were checked. Try again.')
    }
    // Applied to the record as it is now, so that a rename made meanwhile stays.
    const account = applyChanges(current, changes)
    this.replace(account, password)
    return { account, signInChanged: true }
  }

  /** Adds an account that signs in with OAuth, or gives an existing one a new grant. */
  async addOAuth(
    grant: OAuthGrant,
    verify: VerifySignIn,
    accountId?: string,
    signal?: AbortSignal
  ): Promise<MailAccount> {
    const previous = accountId === undefined ? null : this.get(accountId)
    // Reconnecting must not turn one mailbox into another, so provider and address have to match
    // the record.
    if (previous && (previous.provider !== grant.provider || !sameEmail(previous.email, grant.email))) {
      throw new UserFacingError('Sign in with the same provider and email address to reconnect this account.')
    }
    this.assertAvailable(grant, accountId, signal)
    const candidate = this.grantedAccount(grant, previous)
    // The race below also handles this promise's rejection, so a check that fails after a cancel
    // raises no unhandled error. An abort merely ends the wait; the next check of the signal turns
    // it into the cancelled message.
    const verified = verify(candidate, { accessToken: grant.tokens.accessToken })
    // Whoever cancels wants to try again now, not when a dead server's time is up.
    await Promise.race([verified, ...(signal ? [once(signal, 'abort')] : [])])

    this.assertAvailable(grant, accountId, signal)
    // The candidate dates from before the check, so the names are taken from the record as it is
    // now.
    const account = accountId === undefined ? candidate : withNamesOf(this.get(accountId), candidate)
    this.saveGrant(account, grant)
    return account
  }

  remove(accountId: string): void {
    // The list is written first. If that fails, the account is still there with its secrets, and
    // not left without a password.
    this.store.set(
      'accounts',
      this.list().filter(({ id }) => id !== accountId)
    )
    // Both kinds of secret are deleted without asking which one the account used.
    this.secrets.delete(passwordKey(accountId))
    this.secrets.delete(oauthTokenKey(accountId))
    this.refusals.forget(accountId)
  }

  assertNotDuplicate(email: string): void {
    if (!this.list().some((account) => sameEmail(account.email, email))) return
    throw new UserFacingError(`${email.trim()} is already added. Edit it in Settings → Account instead.`)
  }

  /** Writes a changed account over the stored one; an account that is gone stays gone. */
  replace(account: MailAccount, password?: string): void {
    const key = passwordKey(account.id)
    // Has to be read before the new password overwrites it, as the undo below puts it back.
    const oldPassword = this.secrets.get(key)
    if (password !== undefined) {
      try {
        this.secrets.set(key, password)
      } catch (cause) {
        throw new UserFacingError(
          'The new password could not be stored securely on this computer, so nothing was changed.',
          { cause }
        )
      }
    }
    this.writeAccounts(replaced(this.list(), account), ACCOUNTS_NOT_SAVED_MESSAGE, () => {
      if (password !== undefined) this.restoreSecret(key, oldPassword)
    })
    // Reached only after a successful write. Even an unchanged password may be tried again now, as
    // the servers may be different.
    this.refusals.forget(account.id)
  }

  /** Stores a new account with its password. */
  save(account: MailAccount, password: string): void {
    // The password goes first, so no record is written without one. There was nothing under this
    // key before, so undoing means deleting it.
    const key = passwordKey(account.id)
    this.setSecret(
      key,
      password,
      'The password could not be stored securely on this computer, so the account was not added.'
    )
    this.writeAccounts([...this.list(), account], ACCOUNTS_NOT_SAVED_MESSAGE, () => this.restoreSecret(key, null))
  }

  private grantedAccount(grant: OAuthGrant, previous: MailAccount | null): MailAccount {
    const preset = PROVIDER_PRESETS[grant.provider]
    // The order of the spreads matters: an existing record gives its id, address, names and
    // creation time, then the grant overrides servers, user name and sign-in type. For other
    // providers the last spread is `false` and adds nothing.
    return {
      ...(previous ?? {
        id: this.newId(),
        email: grant.email,
        displayName: grant.displayName,
        provider: grant.provider,
        createdAt: this.now()
      }),
      imap: preset.imap,
      smtp: grant.smtp ?? preset.smtp,
      username: grant.email,
      authType: 'oauth2',
      ...(grant.provider === 'gmail' && { mailTransport: 'gmail-api' })
    }
  }

  /**
   * Run before and after the server's check, as all three answers can change during it. The
   * account being reconnected doesn't count as its own duplicate; without an id every account
   * counts.
   */
  private assertAvailable({ email }: OAuthGrant, accountId: string | undefined, signal: AbortSignal | undefined): void {
    if (signal?.aborted) throw new UserFacingError(SIGN_IN_CANCELLED)
    if (accountId !== undefined) this.get(accountId)
    if (!this.list().some((account) => account.id !== accountId && sameEmail(account.email, email))) return
    throw new UserFacingError(`${email} is already added. Reconnect it in Settings → Account.`)
  }

  private saveGrant(account: MailAccount, grant: OAuthGrant): void {
    const key = oauthTokenKey(account.id)
    const oldTokens = this.secrets.get(key)
    this.setSecret(
      key,
      JSON.stringify(grant.tokens),
      'Mail authorization could not be stored securely, so the account was not added.'
    )
    const accounts = this.list()
    // Looked up by id, so one method serves both a reconnected account, replaced in its place, and
    // a new one, put at the end.
    const known = accounts.some(({ id }) => id === account.id)
    this.writeAccounts(
      known ? replaced(accounts, account) : [...accounts, account],
      'The account settings could not be saved. Check the app data folder.',
      () => this.restoreSecret(key, oldTokens)
    )
    // Comes last on purpose: until the record says OAuth, the account still signs in with this
    // password.
    this.secrets.delete(passwordKey(account.id))
  }

  /** A refusal of the secret store says itself what to do; any other failure gets the given sentence. */
  private setSecret(key: string, value: string, message: string): void {
    try {
      this.secrets.set(key, value)
    } catch (cause) {
      throw isUserFacingError(cause) ? cause : new UserFacingError(message, { cause })
    }
  }

  private writeAccounts(accounts: readonly MailAccount[], message: string, undo: () => void): void {
    try {
      this.store.set('accounts', accounts)
    } catch (cause) {
      // Undone before the error is thrown. `restoreSecret` catches its own failures, so the caller
      // still gets the message about the save.
      undo()
      throw new UserFacingError(message, { cause })
    }
  }

  /** Takes back a secret that belongs to an account record that could not be written. */
  private restoreSecret(key: string, old: string | null): void {
    try {
      // Null means that no secret was stored before, so the new one is deleted.
      if (old === null) this.secrets.delete(key)
      else this.secrets.set(key, old)
    } catch (error) {
      console.error(`[accounts] could not restore "${key}":`, error)
    }
  }
}

/**
 * May stand below the class, since the methods read it only when they run, after the module has
 * loaded.
 */
const ACCOUNTS_NOT_SAVED_MESSAGE =
  'The account settings could not be saved. Check that the app can write to its data folder.'

function replaced(accounts: readonly MailAccount[], account: MailAccount): MailAccount[] {
  // Keeps the order. If no id matches, the list comes back with the same records, so a removed
  // account isn't revived.
  return accounts.map((stored) => (stored.id === account.id ? account : stored))
}

/**
 * The first record gives the names, the second all the rest. The second one's label is taken out
 * first, or a label cleared during the check would come back.
 */
function withNamesOf({ displayName, label }: MailAccount, { label: _old, ...account }: MailAccount): MailAccount {
  return { ...account, displayName, ...(label !== undefined && { label }) }
}

/** An empty text goes back to the default. */
function applyChanges(previous: MailAccount, changes: UpdateAccountInput): MailAccount {
  const { displayName, username, imap, smtp } = changes
  // Compared with undefined and not by truth, since an empty user name is a change as well: it
  // asks for the address as the default.
  const changesServers = username !== undefined || imap !== undefined || smtp !== undefined
  if (changesServers && (!isImapProvider(previous.provider) || usesOAuth(previous))) {
    const provider = providerLabel(previous.provider)
    throw new UserFacingError(`${provider} uses fixed server settings; reconnect it using its sign-in options.`)
  }
  if (changes.password !== undefined && usesOAuth(previous)) {
    throw new UserFacingError(
      'This account signs in through your browser. Reconnect it in Settings → Account instead of entering a password.'
    )
  }
  // The label is lifted out so that it can disappear: with "Work" stored, an empty text leaves no
  // label at all, while a missing one keeps "Work".
  const { label: oldLabel, ...rest } = previous
  const label = changes.label ?? oldLabel
  return {
    ...rest,
    ...(displayName !== undefined && { displayName: displayName || nameFromEmail(previous.email) }),
    ...(username !== undefined && { username: username || previous.email }),
    ...(imap && { imap }),
    ...(smtp && { smtp }),
    ...(label && { label })
  }
}
