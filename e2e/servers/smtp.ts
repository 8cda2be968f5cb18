import { readFileSync } from 'node:fs'
import type { AddressInfo } from 'node:net'
import { buffer } from 'node:stream/consumers'
import { SMTPServer, type SMTPServerAddress, type SMTPServerOptions } from 'smtp-server'
import { certificates, createCertificates } from './certificates.ts'
import { type Dovecot, deliver } from './dovecot.ts'

export interface SmtpOptions {
  /** Where accepted mail goes: each recipient is a user of this server. */
  readonly deliverTo?: Pick<Dovecot, 'folder'>
  readonly password: string
  /** Whose access token it is, where it takes those, too. */
  readonly ownerOf?: (accessToken: string) => string | undefined
  /** Recipients that are refused, by address. */
  readonly refuse?: readonly string[]
  /** What the server does between taking a message and saying so. A failure refuses it. */
  readonly beforeAnswer?: () => Promise<void>
  /** TLS from the first byte instead of STARTTLS. */
  readonly secure?: boolean
  /** Further settings of its own, such as one that hides a capability. */
  readonly settings?: SMTPServerOptions
}

export interface SentMail {
  readonly from: string
  readonly to: readonly string[]
  readonly source: string
}

export interface Smtp {
  readonly host: 'localhost'
  readonly port: number
  /** What the server accepted, oldest first. */
  readonly sent: readonly SentMail[]
  stop(): Promise<void>
}

const addressOf = (address: SMTPServerAddress | false): string => (address ? address.address : '')

/** An SMTP server that wants a sign-in and delivers what it accepts. */
export async function startSmtp({
  deliverTo,
  password,
  ownerOf,
  refuse = [],
  beforeAnswer = async () => {},
  secure = false,
  settings
}: SmtpOptions): Promise<Smtp> {
  createCertificates()
  const sent: SentMail[] = []
  const server = new SMTPServer({
    ...(ownerOf && { authMethods: ['PLAIN', 'XOAUTH2'] }),
    ...settings,
    secure,
    key: readFileSync(certificates.key),
    cert: readFileSync(certificates.certificate),
    onAuth({ username, password: given, accessToken }, _session, done) {
      const byToken = accessToken !== undefined && ownerOf?.(accessToken) === username
      if (byToken || given === password) done(null, { user: username })
      else done(Object.assign(new Error('Authentication failed'), { responseCode: 535 }))
    },
    onRcptTo({ address }, _session, done) {
      if (refuse.includes(address)) done(Object.assign(new Error('No such user here'), { responseCode: 550 }))
      else done()
    },
    async onData(stream, { envelope }, done) {
      const source = await buffer(stream).catch(() => null)
      // The client has hung up in the middle.
      if (!source) return
      const to = envelope.rcptTo.map(addressOf)
      sent.push({ from: addressOf(envelope.mailFrom), to, source: source.toString('utf8') })
      if (deliverTo) for (const recipient of to) deliver(deliverTo, recipient, source)
      await beforeAnswer().then(() => done(), done)
    }
  })
  server.on('error', () => {
    // A client that hangs up is its own test's business.
  })
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve))
  return {
    host: 'localhost',
    port: (server.server.address() as AddressInfo).port,
    sent,
    stop: () => new Promise((resolve) => server.close(() => resolve()))
  }
}
