import type { MailFlags } from '../../../shared/mail-message.ts'

/** The flags that IMAP servers keep, of which we know three; letter case doesn't count. */
export function toMailFlags(names: Iterable<string>): MailFlags {
  const flags = new Set(Array.from(names, (name) => name.toLowerCase()))
  return { seen: flags.has('\\seen'), flagged: flags.has('\\flagged'), answered: flags.has('\\answered') }
}
