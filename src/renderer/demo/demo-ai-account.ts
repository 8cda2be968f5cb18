/*
 * Plays the AI account of the demo: passwords, Google, mailbox sign-in, an own key and billing,
 * put together into one object. The groups share one DemoMember, which holds the current account,
 * and the password flows fill a map that the quick flows read to decide whether Google must first
 * be linked. Sign-ups, Google links and mailbox sign-ins take more than one call, and what is
 * pending between the calls lives in closure variables. Problems are thrown as errors with the
 * text to show.
 */
import type { AiAccount, Credentials, OwnKeyInfo, SignedInAccount, SignInResult } from '../../bridge/ai-account.ts'
import type { Bridge } from '../../bridge/bridge.ts'
import { emailKey } from '../../shared/email-address.ts'
import type { MailAccount } from '../../shared/mail-account.ts'
import { aiKeyHint, ownKeyAddress, ownKeyProblem } from '../../shared/own-key.ts'
import { SIGN_IN_CANCELLED } from '../../shared/sign-in-cancelled.ts'
import {
  codeDigits,
  codeProblem,
  credentialsProblem,
  DEMO_WRONG_CODE,
  emailProblem,
  newPasswordProblem
} from '../ai-account/form-checks.ts'
import { createDemoBilling } from './demo-billing.ts'
import { DemoMember, wait } from './demo-member.ts'
import { DEMO_OTHER_GOOGLE_ACCOUNT } from './people.ts'

const RESEND = { resendAfterSeconds: 60 }
const CODE_EXPIRED = 'That code has expired. Send a new code.'

/** The demo's AI account. It starts signed in, and every way in works without a mail or a server. */
export function createDemoAiAccount(listMailboxes: () => Promise<readonly MailAccount[]>) {
  const member = new DemoMember()
  // Keyed by address. Having an entry is what makes a Google sign-in ask for the password before
  // it links.
  const passwords = new Map<string, string>()
  return {
    getAccount: async () => member.account,
    signOut: async () => member.become(null),
    ...createPasswordFlows(member, passwords),
    ...createQuickFlows(member, passwords, async () =>
      (await listMailboxes()).toSorted((a, b) => a.createdAt - b.createdAt)
    ),
    ...createOwnKey(member),
    ...createDemoBilling(member)
  } satisfies Partial<Bridge['ai']>
}

function createPasswordFlows(member: DemoMember, passwords: Map<string, string>) {
  // One sign-up at a time: a second signUp replaces the first, whose code is then reported as
  // expired.
  let pendingSignUp: Credentials | null = null
  const checkChange = (newPassword: string): SignedInAccount => {
    const account = member.require('Sign in to Pelliwick AI to change your password.')
    refuse(newPasswordProblem(newPassword, newPassword))
    return account
  }
  return {
    // No earlier sign-up is needed: whatever passes the form checks gets in, and its password is
    // remembered for a later Google link.
    async signIn(credentials) {
      const { email, password } = checked(credentials)
      passwords.set(email, password)
      return member.signIn(email, 'member')
    },
    async signUp(credentials) {
      pendingSignUp = checked(credentials)
      return { status: 'code-sent', email: pendingSignUp.email, ...RESEND }
    },
    // The order matters. A malformed or wrong code is refused while the sign-up is still pending,
    // so it can be typed again. A right code ends the sign-up before the passwords are compared,
    // so a password other than the one signed up with means starting over.
    async confirmSignUp({ email, code, password }) {
      const pending = pendingSignUp
      if (pending?.email !== emailKey(email)) throw new Error(CODE_EXPIRED)
      refuse(codeProblem(code) ?? wrongCodeProblem(code))
      pendingSignUp = null
      if (password !== pending.password) throw new Error(CODE_EXPIRED)
      passwords.set(pending.email, password)
      return member.welcome(pending.email)
    },
    async requestPasswordReset(email) {
      refuse(emailProblem(email))
      return { email: emailKey(email), ...RESEND }
    },
    async resetPassword({ email, code, password }) {
      refuse(codeProblem(code) ?? wrongCodeProblem(code) ?? newPasswordProblem(password, password))
      return member.signIn(checked({ email, password }).email, 'member')
    },
    async changePassword({ newPassword }) {
      checkChange(newPassword)
      await wait()
    },
    async setPasswordWithGoogle(newPassword) {
      checkChange(newPassword)
      await wait()
      // Asked again after the wait, as the member may have signed out or changed meanwhile.
      // Spreading the account from before the wait would bring that old state back.
      const account = checkChange(newPassword)
      passwords.set(account.email, newPassword)
      member.become({ ...account, hasPassword: true })
    }
  } satisfies Partial<Bridge['ai']>
}

function createQuickFlows(
  member: DemoMember,
  passwords: ReadonlyMap<string, string>,
  oldestFirst: () => Promise<readonly MailAccount[]>
) {
  // Addresses that Google has been linked to. They outlast a sign-out, so the next Google sign-in
  // goes straight through.
  const linked = new Set<string>()
  let pendingGoogle: string | null = null
  let pendingMailbox: string | null = null

  const firstGmail = async () => (await oldestFirst()).find(({ provider }) => provider === 'gmail')?.email ?? null
  // Tells the member which ways in this address already has, so a mailbox sign-in doesn't hide an
  // existing password or Google link.
  const enter = (email: string): AiAccount =>
    member.welcome(email, { hasPassword: passwords.has(email), google: linked.has(email) })
  // Google alone isn't enough for an address that has a password and no link yet: it is only noted
  // as pending, and linkGoogle finishes the job. With no password, or once linked, the sign-in
  // completes at once.
  const askGoogle = (email: string): SignInResult => {
    if (passwords.has(email) && !linked.has(email)) {
      pendingGoogle = email
      return { status: 'link-required', email }
    }
    linked.add(email)
    return { status: 'signed-in', account: enter(email) }
  }

  return {
    googleOptions: async () => ({ available: true, mailbox: await firstGmail() }),
    async signInWithGoogle({ browser }) {
      await wait()
      // With browser set, the connected mailboxes are passed over and the other demo account is
      // used. Otherwise the oldest Gmail mailbox signs in, and that account stands in only when
      // there is none.
      return askGoogle((browser ? null : await firstGmail()) ?? DEMO_OTHER_GOOGLE_ACCOUNT)
    },
    async linkGoogle(password) {
      const email = pendingGoogle
      if (email === null) throw new Error('The Google sign-in has expired. Choose Continue with Google again.')
      // Thrown before the pending address is cleared, so another password can be tried.
      if (passwords.get(email) !== password) throw new Error('Incorrect email or password.')
      pendingGoogle = null
      linked.add(email)
      return enter(email)
    },
    async cancelGoogle() {
      pendingGoogle = null
    },
    mailboxOptions: async () => ({
      available: true,
      mailboxes: (await oldestFirst()).map(({ id, email, provider }) => ({
        accountId: id,
        email,
        via: provider === 'gmail' ? 'google' : 'code'
      }))
    }),
    async signInWithMailbox(accountId) {
      const mailbox = (await oldestFirst()).find(({ id }) => id === accountId)
      if (!mailbox) throw new Error('That mailbox is no longer connected to Pelliwick.')
      if (mailbox.provider === 'gmail') {
        await wait()
        return askGoogle(mailbox.email)
      }
      // As if the mail with the code were found after a moment.
      pendingMailbox = mailbox.email
      await wait(2)
      // During the wait pendingMailbox can change: cancelMailbox and confirmMailboxCode clear it,
      // and a sign-in with another mailbox overwrites it. In each case this call must end as
      // cancelled, or it would sign in a second time or against the user's wish.
      if (pendingMailbox !== mailbox.email) throw new Error(SIGN_IN_CANCELLED)
      pendingMailbox = null
      return { status: 'signed-in', account: enter(mailbox.email) }
    },
    // Works only while signInWithMailbox is waiting. Clearing the pending address makes that call
    // give up, so just one of the two enters.
    async confirmMailboxCode(code) {
      const email = pendingMailbox
      if (email === null) throw new Error('That sign-in has ended. Choose Continue again.')
      refuse(wrongCodeProblem(code))
      pendingMailbox = null
      return enter(email)
    },
    async cancelMailbox() {
      pendingMailbox = null
    }
  } satisfies Partial<Bridge['ai']>
}

/** The key itself is kept nowhere, and no provider is asked. */
function createOwnKey(member: DemoMember) {
  return {
    async setOwnKey(input) {
      const saved = member.account.ownKey
      refuse(ownKeyProblem(input, saved ?? null))
      // A blank key means the saved one stays, so its hint is carried over while provider, address
      // and model are replaced.
      const typed = input.apiKey?.trim()
      const ownKey: OwnKeyInfo = {
        provider: input.provider,
        baseUrl: ownKeyAddress(input) ?? '',
        model: input.model.trim(),
        keyHint: typed ? aiKeyHint(typed) : (saved?.keyHint ?? '')
      }
      await wait()
      return member.setOwnKey(ownKey)
    },
    removeOwnKey: async () => member.setOwnKey(null)
  } satisfies Partial<Bridge['ai']>
}

/**
 * Sign-in and password reset pass through the sign-up rules as well. The address comes back as its
 * emailKey, so different spellings of it that share a key meet in the same map entry.
 */
function checked(credentials: Credentials): Credentials {
  refuse(credentialsProblem('sign-up', credentials))
  return { email: emailKey(credentials.email), password: credentials.password }
}

/**
 * Turns down just the one agreed code, compared by its digits. Whether a code is well formed is
 * for codeProblem to say, which the password flows ask first.
 */
function wrongCodeProblem(code: string): string | null {
  return codeDigits(code) === DEMO_WRONG_CODE ? "That code isn't right. Check the email and try again." : null
}

/**
 * The checks return a text or null, so they can be chained with ?? and the first problem is the
 * one thrown.
 */
function refuse(problem: string | null): void {
  if (problem) throw new Error(problem)
}
