import { ImapFlow, type ImapFlowError } from 'imapflow'
import type { MailAccount } from '../../../shared/mail-account.ts'
import type { MailCredential } from '../../accounts/credentials.ts'
import { outlookMailTlsOptions } from '../outlook-tls.ts'
import { isRefusal } from './imap-errors.ts'

const CONNECTION_TIMEOUT_MS = 30_000
const GREETING_TIMEOUT_MS = 20_000
/** How long a command may go without a word from the server. */
const SOCKET_TIMEOUT_MS = 120_000
const LOGOUT_TIMEOUT_MS = 3000
const PING_TIMEOUT_MS = 4000

/** Makes the client for one connection, which is not open yet. */
export type CreateImapClient = (account: MailAccount, credential: MailCredential) => ImapFlow

export const createImapClient: CreateImapClient = ({ imap, username }, credential) => {
  const tls = outlookMailTlsOptions(imap.host)
  const client = new ImapFlow({
    ...imap,
    // Without it the client would go on in clear text where a server, or someone on the way, offers no TLS.
    ...(!imap.secure && { doSTARTTLS: true }),
    ...(tls && { tls }),
    auth: {
      user: username,
      ...(typeof credential === 'string' ? { pass: credential } : { accessToken: credential.accessToken })
    },
    // The library would add its own version, maker and support address.
    clientInfo: { name: 'Pelliwick', version: false, vendor: false, 'support-url': false },
    logger: {
      warn({ err }: { readonly err?: ImapFlowError }) {
        if (isRefusal(err)) refusals.set(client, err?.responseText ?? '')
      },
      debug() {},
      info() {},
      error() {},
      fatal() {}
    },
    connectionTimeout: CONNECTION_TIMEOUT_MS,
    greetingTimeout: GREETING_TIMEOUT_MS,
    socketTimeout: SOCKET_TIMEOUT_MS
  })
  client.on('response', ({ response }) => {
    if (response === 'OK') refusals.delete(client)
  })
  return client
}

/** Many of the client's commands answer a refusal with `false`, and tell the server's reason only to a log. */
const refusals = new WeakMap<ImapFlow, string>()

/** Why the server refused the last command, in its words; nothing when it didn't. */
export function lastRefusal(client: ImapFlow): string | undefined {
  return refusals.get(client)
}

/** Whether the server still answers. */
export async function isAlive(client: ImapFlow): Promise<boolean> {
  return (await endsWithin(client.noop(), PING_TIMEOUT_MS)) && client.usable
}

/** Says goodbye, but not for long: some servers never answer a LOGOUT. */
export async function logoutQuietly(client: ImapFlow): Promise<void> {
  await endsWithin(client.logout(), LOGOUT_TIMEOUT_MS)
  client.close()
}

/** False, too, when the command fails. */
function endsWithin(command: Promise<unknown>, ms: number): Promise<boolean> {
  return new Promise((resolve) => {
    const timer = setTimeout(resolve, ms, false).unref()
    void command
      .then(
        () => resolve(true),
        () => resolve(false)
      )
      .finally(() => clearTimeout(timer))
  })
}
