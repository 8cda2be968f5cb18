/*
 * Binds the IPC channels of the AI account to the functions that answer them. Each call to
 * register joins a channel, the schemas of its arguments and a handler that takes the arguments as
 * a tuple. The password requests go to plain functions that are given the AiService, while Google,
 * mailbox and billing requests go to one object each, built here during registration. Those for
 * Google and the mailbox keep state from one request to the next, so their channels must share the
 * same instance.
 */
import { IPC } from '../../../bridge/channels.ts'
import type { OpenExternal } from '../../accounts/oauth/browser-sign-in.ts'
import { PELLIWICK_GOOGLE_CLIENT } from '../../accounts/oauth/built-in-clients.ts'
import type { MailServices } from '../../mail/mail-services.ts'
import { NO_ARGUMENTS } from '../../requests/arguments.ts'
import type { TrustedIpc } from '../../shell/trusted-ipc.ts'
import type { AiService } from '../ai-service.ts'
import { register } from '../register-request.ts'
import { ACCOUNT_PAYLOADS as PAYLOADS } from './account-payloads.ts'
import { createBilling } from './billing.ts'
import { GoogleIdentity } from './google-identity.ts'
import { GoogleSignIn } from './google-sign-in.ts'
import { ImapMailboxCodes } from './mailbox-codes.ts'
import { MailboxSignIn } from './mailbox-sign-in.ts'
import {
  changePassword,
  confirmSignUp,
  requestPasswordReset,
  resetPassword,
  signIn,
  signOut,
  signUp
} from './sign-in.ts'

/** The ways into the AI account and out of it, and what can be bought there. */
export function registerAiAccountIpc(ipc: TrustedIpc, ai: AiService, mail: MailServices, openPage: OpenExternal): void {
  register(ipc, IPC.aiSignIn, PAYLOADS.signIn, ([credentials]) => signIn(ai, credentials))
  register(ipc, IPC.aiSignUp, PAYLOADS.signUp, ([credentials]) => signUp(ai, credentials))
  register(ipc, IPC.aiConfirmSignUp, PAYLOADS.confirmSignUp, ([input]) => confirmSignUp(ai, input))
  register(ipc, IPC.aiRequestPasswordReset, PAYLOADS.requestPasswordReset, ([email]) => requestPasswordReset(ai, email))
  register(ipc, IPC.aiResetPassword, PAYLOADS.resetPassword, ([input]) => resetPassword(ai, input))
  // The current password goes first. Both are strings, so the type checker wouldn't notice a swap.
  register(ipc, IPC.aiChangePassword, PAYLOADS.changePassword, ([{ currentPassword, newPassword }]) =>
    changePassword(ai, currentPassword, newPassword)
  )
  register(ipc, IPC.aiSignOut, NO_ARGUMENTS, () => signOut(ai))

  // link needs the identity that an earlier signIn left pending, and cancel has to abort the run
  // that signIn started, so a new object for each request would break both.
  const google = new GoogleSignIn(ai, new GoogleIdentity(PELLIWICK_GOOGLE_CLIENT, mail))
  register(ipc, IPC.aiGoogleOptions, NO_ARGUMENTS, () => google.options())
  register(ipc, IPC.aiGoogleSignIn, PAYLOADS.signInWithGoogle, ([wish]) => google.signIn(wish))
  register(ipc, IPC.aiGoogleLink, PAYLOADS.linkGoogle, ([password]) => google.link(password))
  register(ipc, IPC.aiGoogleCancel, NO_ARGUMENTS, () => google.cancel())
  register(ipc, IPC.aiSetPasswordWithGoogle, PAYLOADS.setPasswordWithGoogle, ([password]) =>
    google.setPassword(password)
  )

  // Given the same GoogleSignIn as the channels above: a mailbox that Google covers is signed in
  // through it, and such a run is then under the control of google.cancel.
  const mailbox = new MailboxSignIn({ ai, google, mailboxes: mail.accounts, codes: new ImapMailboxCodes(mail.imap) })
  register(ipc, IPC.aiMailboxOptions, NO_ARGUMENTS, () => mailbox.options())
  register(ipc, IPC.aiMailboxSignIn, PAYLOADS.signInWithMailbox, ([accountId]) => mailbox.signIn(accountId))
  register(ipc, IPC.aiMailboxConfirm, PAYLOADS.confirmMailboxCode, ([code]) => mailbox.confirmCode(code))
  register(ipc, IPC.aiMailboxCancel, NO_ARGUMENTS, () => mailbox.cancel())

  const billing = createBilling(ai, openPage)
  register(ipc, IPC.aiGetBilling, NO_ARGUMENTS, () => billing.getBilling())
  register(ipc, IPC.aiCheckPromo, PAYLOADS.checkPromo, ([code]) => billing.checkPromo(code))
  // The promo code is optional, so the second place of the tuple can be undefined and is passed on
  // as it is.
  register(ipc, IPC.aiSubscribe, PAYLOADS.subscribe, ([plan, code]) => billing.subscribe(plan, code))
  register(ipc, IPC.aiBuyCredits, PAYLOADS.buyCredits, ([pack, code]) => billing.buyCredits(pack, code))
  register(ipc, IPC.aiManageSubscription, PAYLOADS.manageSubscription, ([plan]) => billing.manageSubscription(plan))
}
