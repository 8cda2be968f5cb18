import { format } from 'date-fns/format'
import type { SummaryLanguage } from '../../bridge/ai.ts'
import type { MailAddress } from '../../shared/email-address.ts'
import { givenName } from '../../shared/polite-titles.ts'
import { ownText, type PromptText, prompt } from './prompt-text.ts'
import { languageByScript } from './text/language.ts'

// How every prompt writes dates, people and languages. Addresses are outside text: they still have to pass `promptLine`.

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

/** Empty for "tomas.ruiz87": an account without a name bears the beginning of its address, which signs no letter. */
export function firstName(userName: string): string {
  const first = givenName(userName.trim())
  return /[\d_@]|\.\p{Ll}/u.test(first) ? '' : first
}

/** The language to write in: the wanted one, or that of the mail, whose body tells. */
export function languageWords(wanted: SummaryLanguage, body: string): PromptText {
  if (wanted !== 'auto') return prompt`${wanted}, whatever the email's language`
  const known = languageByScript(body)
  const itsOwn = prompt`the language of the email's newest message`
  return known ? prompt`${known}, ${itsOwn}` : itsOwn
}
