/*
 * Signs the user in to the AI service through a mailbox that is already connected. A mailbox that
 * Google covers is handed to GoogleSignIn; for another, signIn marks where the mailbox ends, has
 * the service mail a code and searches the new mail for it. If the search yields nothing, the user
 * is asked, and confirmCode finishes with the request kept in pendingCode. Code searches and typed
 * codes share one run at a time, so starting either aborts the one before.
 */
import type { AiAccount, MailboxOption, SignInResult } from '../../../bridge/ai-account.ts'
import { emailKey } from '../../../shared/email-address.ts'
import type { MailAccount } from '../../../shared/mail-account.ts'
import type { AccountService } from '../../accounts/account-service.ts'
import type { AiService } from '../ai-service.ts'
import { AiUserError, isServiceError } from '../errors.ts'
import { openUnlessCancelled, throwIfCancelled } from './cancellation.ts'
import type { GoogleSignIn } from './google-sign-in.ts'
import type { ImapMailboxCodes } from './mailbox-codes.ts'

const MAILBOX_GONE_MESSAGE = 'That mailbox is no longer connected to Pelliwick.'
const MAILBOX_CODE_AGAIN_MESSAGE = 'That sign-in has ended. Choose Continue again.'

interface Collaborators {
  readonly ai: AiService
  readonly mailboxes: AccountService
  readonly google: GoogleSignIn
  readonly codes: ImapMailboxCodes
}

/** "Continue as" a connected mailbox: Google vouches for it, or the service mails a code which is read from it. */
export class MailboxSignIn {
  private readonly services: Collaborators
  /** The code on its way. Its request is a secret, which goes nowhere but back to the service. */
  private pendingCode: { readonly email: string; readonly request: string } | null = null
  /**
   * Belongs to the latest search or confirmation, and is replaced by startRun.
   */
  private run: AbortController | null = null

  constructor(collaborators: Collaborators) {
    this.services = collaborators
    // Signing in another way ends the search and drops the pending code, so a late mail can't
    // replace the new session.
    collaborators.ai.onSessionChange(() => this.cancel())
  }

  /** Those that need no mail come first. */
  options(): { readonly available: boolean; readonly mailboxes: readonly MailboxOption[] } {
    const { ai, mailboxes, google } = this.services
    if (ai.serviceUrl === null) return { available: false, mailboxes: [] }
    const options = mailboxes
      .list()
      .filter(({ provider }) => provider !== 'demo')
      .sort((a, b) => a.createdAt - b.createdAt)
      .map(
        (account): MailboxOption => ({
          accountId: account.id,
          email: account.email,
          via: google.identity.covers(account) ? 'google' : 'code'
        })
      )
    // The sort is stable, so both groups keep their order by age: code (oldest), google, code
    // becomes google, code (oldest), code.
    return { available: true, mailboxes: options.sort((a, b) => Number(a.via === 'code') - Number(b.via === 'code')) }
  }

  async signIn(accountId: string): Promise<SignInResult> {
    const { ai, mailboxes, google } = this.services
    ai.assertSessionStorage()
    const mailbox = mailboxes.list().find(({ id }) => id === accountId)
    if (!mailbox) throw new AiUserError(MAILBOX_GONE_MESSAGE)
    // GoogleSignIn has a signal of its own, so no run is started here.
    if (google.identity.covers(mailbox)) return google.signIn({ email: mailbox.email })

    // Dropped before the first wait, so confirmCode can't use the request of an earlier attempt
    // while this one is under way.
    this.pendingCode = null
    const signal = this.startRun()
    try {
      return await this.signInByCode(mailbox, signal)
    } catch (error) {
      // Comes first, so an aborted attempt reports the cancellation, whatever error it ended with.
      throwIfCancelled(signal)
      if (!isServiceError(error, 'account-unconfirmed')) throw error
      return { status: 'account-exists', email: emailKey(mailbox.email) }
    }
  }

  /** The user was quicker than the search. A wrong code may be followed by another try. */
  async confirmCode(code: string): Promise<AiAccount> {
    const { ai } = this.services
    ai.assertSessionStorage()
    if (!this.pendingCode) throw new AiUserError(MAILBOX_CODE_AGAIN_MESSAGE)
    const { email, request } = this.pendingCode
    // Aborts a search that signIn may still be making, whose caller then gets the cancellation.
    const signal = this.startRun()
    return openUnlessCancelled(ai, await ai.accounts.confirmSignInCode(email, code, request), signal)
  }

  cancel(): void {
    this.run?.abort()
    this.pendingCode = null
  }

  /** Ends the one before. */
  private startRun(): AbortSignal {
    this.run?.abort()
    this.run = new AbortController()
    return this.run.signal
  }

  private async signInByCode(mailbox: MailAccount, signal: AbortSignal): Promise<SignInResult> {
    const { ai, codes } = this.services
    // Before the code is asked for, or a quick mail would lie below the marks.
    const marks = await codes.mark(mailbox, signal)
    // mark gives null for an abort as well as for an unreadable mailbox. This check tells them
    // apart, before any mail is asked for.
    throwIfCancelled(signal)
    const { email, request, reference, resendAfterSeconds } = await ai.accounts.signInCode(emailKey(mailbox.email))
    // An aborted run must not overwrite the pendingCode of the run that replaced it.
    throwIfCancelled(signal)
    // Set before the search, so the user can type the code while the search is still going on.
    this.pendingCode = { email, request }

    const askUser: SignInResult = { status: 'code-needed', email, resendAfterSeconds }
    // Without marks there is no point to search from, so the user is asked at once.
    const found = marks && (await codes.waitForCode(mailbox.id, marks, reference, signal))
    throwIfCancelled(signal)
    if (!found) return askUser
    try {
      const session = await ai.accounts.confirmSignInCode(email, found.code, request)
      const account = await openUnlessCancelled(ai, session, signal)
      // Comes after the session is open, so the mail stays unread if confirming fails or is
      // cancelled.
      codes.markRead(mailbox.id, found)
      return { status: 'signed-in', account }
    } catch (error) {
      // An expired code falls back to asking the user; other errors go on to the catch in signIn.
      if (signal.aborted || !isServiceError(error, 'code-expired')) throw error
      return askUser
    }
  }
}
