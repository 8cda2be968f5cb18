/*
 * Connects the page's account requests to the services that store accounts, sign in and hold mail
 * connections. Adding, updating and OAuth sign-in all hand the same `verify` callback to the
 * account service, which lets it test credentials without knowing the transports. Once an account
 * has changed or gone, the handlers here also tell the OAuth and mail services, so that these
 * don't go on with the old sign-in.
 */
import { z } from 'zod'
import { IPC } from '../../bridge/channels.ts'
import type { MailAccount } from '../../shared/mail-account.ts'
import { UserFacingError } from '../../shared/user-facing-error.ts'
import { parse } from '../../shared/validation.ts'
import type { VerifySignIn } from '../accounts/account-service.ts'
import type { MailCredential } from '../accounts/credentials.ts'
import { CHECKED_BY_SERVICE, NO_ARGUMENTS, oneArgument } from '../requests/arguments.ts'
import type { TrustedIpc } from '../shell/trusted-ipc.ts'
import { chooseGmailApi } from './choose-transport.ts'
import type { MailServices } from './mail-services.ts'
import { register } from './register-request.ts'
import { accountIdSchema, oauthConnectSchema } from './request-schemas.ts'

export function registerAccountRequests(ipc: TrustedIpc, services: MailServices): void {
  const { accounts, imap, oauth, gmail } = services
  const verify: VerifySignIn = (account, credential) => verifyCredentials(services, account, credential)

  register(ipc, IPC.accountsList, NO_ARGUMENTS, () => accounts.listForPage())
  register(ipc, IPC.accountsSchoolDiscover, CHECKED_BY_SERVICE, async ([input]) => {
    // Loaded when a school is first looked for: its directory is larger than all the rest of the program.
    const { discoverSchoolMail, discoverSchoolMailSchema } = await import('../accounts/schools/school-discovery.ts')
    // Parsed here and not by `register`, because the schema comes with the module that is loaded
    // on demand.
    return discoverSchoolMail(parse(discoverSchoolMailSchema, input, 'Check the school account details'))
  })
  register(ipc, IPC.accountsAdd, CHECKED_BY_SERVICE, ([input]) => accounts.add(input, verify))
  register(ipc, IPC.accountsUpdate, CHECKED_BY_SERVICE, async ([input]) => {
    const { account, signInChanged } = await accounts.update(input, verify)
    // Not awaited: the page gets its updated account without waiting for the mail server. A change
    // that leaves the sign-in alone doesn't touch the connection.
    if (signInChanged) void imap.reconnect(account.id)
    return account
  })
  register(ipc, IPC.accountsRemove, z.tuple([accountIdSchema]), async ([accountId]) => {
    accounts.remove(accountId)
    oauth.invalidate(accountId)
    services.sentCopies.removeAccount(accountId)
    // Both transports are told, whichever one the account used, and the request is answered when
    // both are done.
    await Promise.all([imap.removeAccount(accountId), gmail.removeAccount(accountId)])
  })
  registerOAuthRequests(ipc, services, verify)
}

function registerOAuthRequests(
  ipc: TrustedIpc,
  { accounts, imap, oauth, gmail }: MailServices,
  verify: VerifySignIn
): void {
  register(ipc, IPC.accountsOAuthSettings, NO_ARGUMENTS, () => oauth.config.list())
  register(ipc, IPC.accountsOAuthConfig, CHECKED_BY_SERVICE, ([input]) => oauth.config.set(input))
  register(ipc, IPC.accountsOAuthCancel, NO_ARGUMENTS, () => oauth.cancel())
  register(ipc, IPC.accountsOAuthConnect, oneArgument(oauthConnectSchema), ([request]) => {
    const { provider, accountId } = request
    // Without an `accountId` this is a new account; with one, an existing account signs in again
    // and must keep its provider.
    const previous = accountId === undefined ? undefined : accounts.get(accountId)
    if (previous && previous.provider !== provider) {
      throw new UserFacingError('Use the same provider to reconnect this account.')
    }
    // The stored email comes last in the spread, so on a reconnect it replaces any that the
    // request carried.
    return oauth.connect({ ...request, ...(previous && { email: previous.email }) }, async (grant, signal) => {
      const account = await accounts.addOAuth(grant, verify, accountId, signal)
      oauth.invalidate(account.id)
      // Comes after `addOAuth`, so a sign-in that fails leaves the existing connections as they
      // are. A new account has none to drop.
      if (previous) await Promise.all([imap.disconnect(account.id), gmail.disconnect(account.id)])
      return account
    })
  })
}

/** Resolves when every server that the account needs accepts the sign-in. */
async function verifyCredentials(
  services: MailServices,
  account: MailAccount,
  credential: MailCredential
): Promise<void> {
  if (chooseGmailApi(account)) return services.gmail.verify(account, credential)
  // Waits for both checks even if one fails early, so none is still running when the outcome is
  // reported. If both fail, the IMAP error is thrown, whichever came first.
  const results = await Promise.allSettled([
    services.imap.verify(account, credential),
    services.smtp.verify(account, credential)
  ])
  const failure = results.find(({ status }) => status === 'rejected')
  // `find` doesn't narrow the type here, so the status is tested again before `reason` can be
  // read.
  if (failure?.status === 'rejected') throw failure.reason
}
