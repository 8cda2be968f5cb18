import { createTransport, type NodemailerError, type Transporter } from 'nodemailer'
import type SMTPTransport from 'nodemailer/lib/smtp-transport'
import type { RsvpStatus } from '../../../bridge/mail.ts'
import type { MailAddress } from '../../../shared/email-address.ts'
import type { MailAccount } from '../../../shared/mail-account.ts'
import type { CalendarInvite } from '../../../shared/mail-message.ts'
import { UNCONFIRMED_SEND_MESSAGE } from '../../../shared/send-rules.ts'
import { UserFacingError } from '../../../shared/user-facing-error.ts'
import { type MailCredential, withRenewal } from '../../accounts/credentials.ts'
import type { Delivery, MailSender, OutgoingMail } from '../mail-transport.ts'
import { type ComposedMessage, composeMessage, type OutgoingMessage } from '../message/compose.ts'
import { invitationReply } from '../message/invitation-reply.ts'
import { outlookMailTlsOptions } from '../outlook-tls.ts'
import { isTokenRefused, toUserFacingSmtpError } from './smtp-errors.ts'
import { type TransferLimits, TransferWatch } from './transfer-watch.ts'

const CONNECTION_TIMEOUT_MS = 30_000
const GREETING_TIMEOUT_MS = 20_000
const SOCKET_TIMEOUT_MS = 60_000
const TRANSFER_LIMITS: TransferLimits = { idleMs: SOCKET_TIMEOUT_MS, answerMs: 300_000 }

type SmtpTransport = Transporter<SMTPTransport.SentMessageInfo>

/** Sends the mail of every account that has an SMTP server, each message over a connection of its own. */
export class SmtpService implements MailSender {
  private readonly createTransport: (options: SMTPTransport.Options) => SmtpTransport
  private readonly now: () => number
  private readonly limits: TransferLimits

  constructor(
    create: (options: SMTPTransport.Options) => SmtpTransport = createTransport,
    now: () => number = Date.now,
    limits: TransferLimits = TRANSFER_LIMITS
  ) {
    this.createTransport = create
    this.now = now
    this.limits = limits
  }

  /** `onProgress` is called whenever something moves on the line. */
  send(
    account: MailAccount,
    credential: MailCredential,
    mail: OutgoingMail,
    onProgress?: () => void
  ): Promise<Delivery> {
    return this.deliver(account, credential, mail, onProgress)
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

  private async deliver(
    account: MailAccount,
    credential: MailCredential,
    message: OutgoingMessage,
    onProgress?: () => void
  ): Promise<Delivery> {
    const composed = await composeMessage(account, message, this.now())
    return withRenewal(credential, isTokenRefused, (current) => this.transmit(account, current, composed, onProgress))
  }

  private transmit(
    account: MailAccount,
    credential: MailCredential,
    { messageId, recipients, wire, sentCopy }: ComposedMessage,
    onProgress?: () => void
  ): Promise<Delivery> {
    const envelope = { from: account.email, to: [...recipients], size: wire.byteLength }
    const watch = new TransferWatch(this.limits, onProgress)
    const transfer = async (transport: SmtpTransport): Promise<Delivery> => {
      transport.use('stream', (mail, done) => {
        mail.message.processFunc((input) => watch.follow(input))
        done()
      })
      try {
        const sent = await transport.sendMail({ envelope, raw: wire, signal: watch.signal })
        const { accepted, rejected, rejectedErrors: [{ response: refusal } = {}] = [] } = sent
        return { result: { messageId, accepted, rejected, ...(refusal && { refusal }) }, raw: sentCopy }
      } catch (error) {
        throw transferFailure(error, watch)
      } finally {
        watch.stop()
      }
    }
    return this.connected(account, credential, 'Sending the message', transfer, watchedBy(watch, this.limits))
  }

  private async connected<Result>(
    account: MailAccount,
    credential: MailCredential,
    action: string,
    use: (transport: SmtpTransport) => Promise<Result>,
    options: SMTPTransport.Options = {}
  ): Promise<Result> {
    const transport = this.createTransport({ ...transportOptions(account, credential), ...options })
    try {
      return await use(transport)
    } catch (error) {
      throw toUserFacingSmtpError(error, action, typeof credential !== 'string')
    } finally {
      transport.close()
    }
  }
}

/** The client tells of its commands and their answers only to a log. This one keeps nothing but that they came. */
function watchedBy({ moved }: TransferWatch, { answerMs }: TransferLimits): SMTPTransport.Options {
  return { transactionLog: true, logger: { debug: moved }, socketTimeout: answerMs }
}

function transferFailure(error: unknown, { handedOver, signal }: TransferWatch): unknown {
  const { responseCode }: Partial<NodemailerError> = error instanceof Error ? error : {}
  if (handedOver && responseCode === undefined) return new UserFacingError(UNCONFIRMED_SEND_MESSAGE, { cause: error })
  return signal.aborted ? Object.assign(new Error('Nothing moved on the line.'), { code: 'ETIMEDOUT' }) : error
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
