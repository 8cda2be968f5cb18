import { createServer, type IncomingMessage } from 'node:http'
import type { AddressInfo } from 'node:net'
import { text } from 'node:stream/consumers'
import { nodeWire } from '../../host/wire.ts'
import { AccountQueues } from '../../src/main/mail/account-queues.ts'
import type { LabelChange } from '../../src/shared/gmail-labels.ts'
import type { MailAccount } from '../../src/shared/mail-account.ts'
import { type Dovecot, deliver, renumber, setReadable } from './dovecot.ts'
import { type GmailServer, type NewGmailMessage, startGmail } from './gmail.ts'
import { type IdentityProvider, startIdentityProvider } from './identity-provider.ts'
import type { MailBackEnd } from './mailbox.ts'
import { routeNames } from './names.ts'
import { type Smtp, startSmtp } from './smtp.ts'

/** What a page test needs to reach mail servers through the main process's own code. */
export interface PageBackEnd {
  readonly url: string
  readonly password: string
  readonly imap: { readonly host: string; readonly port: number; readonly secure: true }
  readonly smtp: { readonly host: string; readonly port: number; readonly secure: false }
}

/** What a page test can ask beside the program's own requests: mostly what happens on the servers by itself. */
export interface ServerWishes {
  /** Puts mail into an IMAP user's folder. */
  deliver: (user: string, message: string, place: { readonly mailbox?: string; readonly flags?: string }) => void
  'deliver-many': (user: string, messages: readonly string[]) => void
  renumber: (user: string, mailbox: string) => void
  'set-readable': (user: string, uid: number, readable: boolean) => void
  /** Signs a Gmail user in in the browser; with an account's id, that account is reconnected. */
  'gmail:connect': (email: string, accountId?: string) => Promise<MailAccount>
  'gmail:add': (email: string, source: string, message: NewGmailMessage) => Promise<string>
  'gmail:change-labels': (email: string, id: string, change: LabelChange) => Promise<void>
  'gmail:delete': (email: string, id: string) => Promise<void>
  'gmail:forget-history': (email: string) => Promise<void>
  'gmail:refuse-source': (email: string, id: string, status?: number) => Promise<void>
}

export interface PageRequest {
  readonly channel: string
  readonly args: readonly unknown[]
}

/** All that starts with the first test that asks for it; most page tests never do. */
interface Started {
  readonly backEnd: MailBackEnd
  readonly identity: IdentityProvider
  readonly gmail: GmailServer
  readonly smtps: Smtp
}

/** Runs the main process's mail services for page tests, with these and other mail servers behind them. */
export async function startPageBackEnd(dovecot: Dovecot): Promise<PageBackEnd & { stop(): Promise<void> }> {
  const smtp = await startSmtp({ deliverTo: dovecot, password: dovecot.password })
  let starting: Promise<Started> | undefined
  const started = () => {
    starting ??= start(dovecot)
    return starting
  }
  // Test files run side by side, and the program signs in to one account at a time.
  const signIns = new AccountQueues()
  const gmailMailbox = async (email: string) => (await started()).gmail.mailbox(email)

  const wishes: ServerWishes = {
    deliver: (user, message, place) => deliver(dovecot, user, message, place),
    'deliver-many'(user, messages) {
      for (const message of messages) deliver(dovecot, user, message)
    },
    renumber: (user, mailbox) => renumber(dovecot, user, mailbox),
    'set-readable': (user, uid, readable) => setReadable(dovecot, user, uid, readable),
    'gmail:connect': (email, accountId) =>
      signIns.enqueue('gmail', async () => {
        const { identity, backEnd } = await started()
        identity.user = { email }
        await backEnd.request('accounts:oauth-config', { provider: 'gmail', clientId: 'client' })
        const previous = accountId === undefined ? {} : { accountId }
        return backEnd.request('accounts:oauth-connect', { provider: 'gmail', ...previous })
      }),
    'gmail:add': async (email, source, message) => (await gmailMailbox(email)).add(source, message),
    'gmail:change-labels': async (email, id, change) => (await gmailMailbox(email)).changeLabels(id, change),
    'gmail:delete': async (email, id) => (await gmailMailbox(email)).delete(id),
    'gmail:forget-history': async (email) => (await gmailMailbox(email)).forgetHistory(),
    'gmail:refuse-source': async (email, id, status) => (await gmailMailbox(email)).refuseSource(id, status)
  }

  const answer = async (incoming: IncomingMessage): Promise<string> => {
    try {
      const { channel, args } = nodeWire.decode(await text(incoming)) as PageRequest
      const wish = Object.hasOwn(wishes, channel) ? wishes[channel as keyof ServerWishes] : null
      const value = wish
        ? await wish(...(args as [never, never, never]))
        : await (await started()).backEnd.request(channel as never, ...(args as never))
      return nodeWire.encode({ value })
    } catch (error) {
      return nodeWire.encode({ error: error instanceof Error ? error.message : String(error) })
    }
  }
  const server = createServer(async (request, response) => {
    response.setHeader('access-control-allow-origin', '*')
    response.end(await answer(request))
  })
  // A connection that the server closes just as the page uses it again fails that request.
  server.keepAliveTimeout = 0
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve))
  const { port } = server.address() as AddressInfo
  return {
    url: `http://127.0.0.1:${port}/`,
    password: dovecot.password,
    imap: { host: dovecot.host, port: dovecot.imapsPort, secure: true },
    smtp: { host: smtp.host, port: smtp.port, secure: false },
    async stop() {
      server.close()
      server.closeAllConnections()
      const { backEnd, identity, gmail, smtps } = (await starting) ?? {}
      await backEnd?.stop()
      await Promise.all([smtp, identity, gmail, smtps].map((each) => each?.stop()))
    }
  }
}

async function start(dovecot: Dovecot): Promise<Started> {
  const identity = await startIdentityProvider({ email: 'nobody@gmail.com' })
  const gmail = await startGmail(identity.ownerOf)
  const smtps = await startSmtp({ password: dovecot.password, secure: true })
  routeNames({
    ...identity.names,
    ...gmail.names,
    'imap.gmail.com:993': dovecot.imapsPort,
    'smtp.gmail.com:465': smtps.port
  })
  const { startMailBackEnd } = await import('./mailbox.ts')
  // The browser in which the user signs in just follows where it is sent.
  return { identity, gmail, smtps, backEnd: startMailBackEnd({ openExternal: async (url) => void fetch(url) }) }
}
