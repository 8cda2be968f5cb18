import { createTransport, type Transporter } from 'nodemailer'
import type SMTPTransport from 'nodemailer/lib/smtp-transport'
import type { RsvpStatus } from '../../../bridge/mail.ts'
import type { MailAddress } from '../../../shared/email-address.ts'
import type { MailAccount } from '../../../shared/mail-account.ts'
import type { CalendarInvite } from '../../../shared/mail-message.ts'
import type { MailCredential } from '../../accounts/credentials.ts'
import type { Delivery, MailSender, OutgoingMail } from '../mail-transport.ts'
import { composeMessage, type OutgoingMessage } from '../message/compose.ts'
import { invitationReply } from '../message/invitation-reply.ts'
import { outlookMailTlsOptions } from '../outlook-tls.ts'
import { toUserFacingSmtpError } from './smtp-errors.ts'

const CONNECTION_TIMEOUT_MS = 30_000
const GREETING_TIMEOUT_MS = 20_000
const SOCKET_TIMEOUT_MS = 60_000

type SmtpTransport = Transporter<SMTPTransport.SentMessageInfo>

/** Sends the mail of every account that has an SMTP server, each message over a connection of its own. */
export class SmtpService implements MailSender {
  private readonly createTransport: (options: SMTPTransport.Options) => SmtpTransport
  private readonly now: () => number

  constructor(
    create: (options: SMTPTransport.Options) => SmtpTransport = createTransport,
    now: () => number = Date.now
  ) {
    this.createTransport = create
    this.now = now
  }

  send(account: MailAccount, credential: MailCredential, mail: OutgoingMail): Promise<Delivery> {
    return this.deliver(account, credential, mail)
  }

  /** Answers the organizer of a meeting; `attendee` is the user, as the invitation names them. */
  async sendInviteReply(
    account: MailAccount,
    credential: MailCredential,
    invite: CalendarInvite,
    status: RsvpStatus,
    attendee: MailAddress = { name: account.displayName, email: account.email }
  ): Promise<Delivery> {
    return this.deliver(account, credential, invitationReply(invite, status, attendee, this.now()))
  }

  /** Resolves when the server accepts the sign-in. */
  verify(account: MailAccount, credential: MailCredential): Promise<void> {
    return this.connected(account, credential, 'Signing in to the outgoing mail server', async (transport) => {
      await transport.verify()
    })
  }

  private async deliver(account: MailAccount, credential: MailCredential, message: OutgoingMessage): Promise<Delivery> {
    const { messageId, recipients, wire, sentCopy } = await composeMessage(account, message, this.now())
    const envelope = { from: account.email, to: [...recipients], size: wire.byteLength }
    return this.connected(account, credential, 'Sending the message', async (transport) => {
      const { accepted, rejected } = await transport.sendMail({ envelope, raw: wire })
      return { result: { messageId, accepted, rejected }, raw: sentCopy }
    })
  }

  private async connected<Result>(
    account: MailAccount,
    credential: MailCredential,
    action: string,
    use: (transport: SmtpTransport) => Promise<Result>
  ): Promise<Result> {
    const transport = this.createTransport(transportOptions(account, credential))
    try {
      return await use(transport)
    } catch (error) {
      throw toUserFacingSmtpError(error, action, typeof credential !== 'string')
    } finally {
      transport.close()
    }
  }
}

function transportOptions({ smtp, username }: MailAccount, credential: MailCredential): SMTPTransport.Options {
  const tls = outlookMailTlsOptions(smtp.host)
  return {
    ...smtp,
    // In place of this computer's name, which would stand in every mail's headers.
    name: '[127.0.0.1]',
    // A password never travels in clear text.
    requireTLS: !smtp.secure,
    ...(tls && { tls }),
    auth:
      typeof credential === 'string'
        ? { user: username, pass: credential }
        : { type: 'OAuth2', user: username, accessToken: credential.accessToken },
    connectionTimeout: CONNECTION_TIMEOUT_MS,
    greetingTimeout: GREETING_TIMEOUT_MS,
    socketTimeout: SOCKET_TIMEOUT_MS,
    logger: false,
    debug: false
  }
}
