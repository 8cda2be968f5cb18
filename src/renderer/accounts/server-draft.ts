/*
 * Keeps the text of a form for one incoming and one outgoing mail server, and converts it from and
 * to the shape that an account stores. Ports stay text while they are edited, so an empty or
 * half-typed field can stand as it is. initialServers and serverDraft fill the fields, and
 * toEndpoints turns them back into numbers, or into null if either server fails its check.
 */
import type { MailAccount } from '../../shared/mail-account.ts'
import { PROVIDER_PRESETS, type RealProvider } from '../../shared/providers.ts'

export type MailServers = Pick<MailAccount, 'imap' | 'smtp'>

/** Both servers as they stand in their fields. */
export interface ServerDraft {
  readonly imapHost: string
  readonly imapPort: string
  readonly imapSecure: boolean
  readonly smtpHost: string
  readonly smtpPort: string
  readonly smtpSecure: boolean
}

export const INVALID_SERVERS_MESSAGE = 'Enter both server names and valid ports (1–65535).'

const EMPTY_SERVERS: ServerDraft = {
  imapHost: '',
  imapPort: '993',
  imapSecure: true,
  smtpHost: '',
  smtpPort: '465',
  smtpSecure: true
}

const MAX_PORT = 65_535

export function initialServers(provider: RealProvider): ServerDraft {
  return provider === 'imap' ? EMPTY_SERVERS : serverDraft(PROVIDER_PRESETS[provider])
}

export function serverDraft({ imap, smtp }: MailServers): ServerDraft {
  return {
    imapHost: imap.host,
    imapPort: String(imap.port),
    imapSecure: imap.secure,
    smtpHost: smtp.host,
    smtpPort: String(smtp.port),
    smtpSecure: smtp.secure
  }
}

/** The servers that the fields name, or null while a name is missing or a port can't be one. */
export function toEndpoints(draft: ServerDraft): MailServers | null {
  // A blank port becomes 0 and letters become NaN. validPort turns down both, as it does "70000"
  // and "12.5", so one bad port makes the whole result null.
  const imap = { host: draft.imapHost.trim(), port: Number(draft.imapPort), secure: draft.imapSecure }
  const smtp = { host: draft.smtpHost.trim(), port: Number(draft.smtpPort), secure: draft.smtpSecure }
  const complete = [imap, smtp].every(({ host, port }) => host !== '' && validPort(port))
  return complete ? { imap, smtp } : null
}

export function validPort(port: number): boolean {
  return Number.isInteger(port) && port >= 1 && port <= MAX_PORT
}
