import { createServer, type IncomingMessage } from 'node:http'
import type { AddressInfo } from 'node:net'
import { text } from 'node:stream/consumers'
import { nodeWire } from '../../host/wire.ts'
import { type Dovecot, deliver, renumber } from './dovecot.ts'
import type { MailBackEnd } from './mailbox.ts'
import { startSmtp } from './smtp.ts'

/** What a page test needs to reach real mail servers through the main process's own code. */
export interface PageBackEnd {
  readonly url: string
  readonly password: string
  readonly imap: { readonly host: string; readonly port: number; readonly secure: true }
  readonly smtp: { readonly host: string; readonly port: number; readonly secure: false }
}

/** A request as a page test sends it: a channel of the program's, or a wish to the mail server itself. */
export interface PageRequest {
  readonly channel: string
  readonly args: readonly unknown[]
}

/** Runs the main process's mail services for page tests, with these mail servers behind them. */
export async function startPageBackEnd(dovecot: Dovecot): Promise<PageBackEnd & { stop(): Promise<void> }> {
  const smtp = await startSmtp({ deliverTo: dovecot, password: dovecot.password })
  // The services load with the first test that asks for them; most page tests never do.
  let backEnd: Promise<MailBackEnd> | undefined
  const server = createServer(async (request, response) => {
    backEnd ??= startBackEnd()
    response.setHeader('access-control-allow-origin', '*')
    response.end(await answer(await backEnd, dovecot, request))
  })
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
      await (await backEnd)?.stop()
      await smtp.stop()
    }
  }
}

async function startBackEnd(): Promise<MailBackEnd> {
  const [{ startMailBackEnd }, { SmtpService }] = await Promise.all([
    import('./mailbox.ts'),
    import('../../src/main/mail/smtp/smtp-service.ts')
  ])
  return startMailBackEnd({ smtp: new SmtpService() })
}

async function answer({ request }: MailBackEnd, dovecot: Dovecot, incoming: IncomingMessage): Promise<string> {
  try {
    const { channel, args } = nodeWire.decode(await text(incoming)) as PageRequest
    switch (channel) {
      case 'deliver':
        return nodeWire.encode({ value: deliver(dovecot, ...(args as [string, string])) })
      case 'renumber':
        return nodeWire.encode({ value: renumber(dovecot, ...(args as [string, string])) })
      default:
        return nodeWire.encode({ value: await request(channel as never, ...(args as never)) })
    }
  } catch (error) {
    return nodeWire.encode({ error: error instanceof Error ? error.message : String(error) })
  }
}
