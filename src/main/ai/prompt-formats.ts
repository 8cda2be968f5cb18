import { format } from 'date-fns/format'
import type { MailAddress } from '../../shared/email-address.ts'
import { ownText, type PromptText } from './prompt-text.ts'

// How every prompt writes dates and people. Addresses are outside text: they still have to pass `promptLine`.

const MAX_LISTED_RECIPIENTS = 20

/** As in "2026-12-21T18:30:05+01:00 (Monday)". */
export function formatLocalDateTime(time: number): PromptText {
  return formatLocal(time, "yyyy-MM-dd'T'HH:mm:ssxxx (EEEE)")
}

/** A sender can claim a date that no calendar has. */
export function formatLocal(time: number | Date, pattern: string): PromptText {
  return ownText(Number.isNaN(new Date(time).getTime()) ? '(unknown)' : format(time, pattern), [])
}

export function formatAddress({ name = '', email }: MailAddress): string {
  return name.trim() === '' ? email : `${name.trim()} <${email}>`
}

export function formatAddressList(addresses: readonly MailAddress[]): string {
  if (addresses.length === 0) return '(none)'
  const listed = addresses.slice(0, MAX_LISTED_RECIPIENTS).map(formatAddress).join(', ')
  const others = addresses.length - MAX_LISTED_RECIPIENTS
  return others > 0 ? `${listed}, and ${others} more` : listed
}

export function firstName(userName: string): string {
  return userName.trim().split(/\s/)[0] ?? ''
}
