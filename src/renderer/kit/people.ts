import {
  isValidEmail,
  type MailAddress,
  nameFromEmail,
  sameEmail,
  withAsciiDomain
} from '../../shared/email-address.ts'
import type { MailMessage } from '../../shared/mail-message.ts'
import { givenName } from '../../shared/polite-titles.ts'
import { squashWhitespace, visibleText } from '../../shared/text.ts'

export interface AvatarColors {
  readonly bg: string
  readonly fg: string
}

const AVATAR_PALETTE = [
  { bg: '#ece8fb', fg: '#6a55c9' },
  { bg: '#e4f1fd', fg: '#2f7fcf' },
  { bg: '#e3f5ea', fg: '#2f8a52' },
  { bg: '#fdeee2', fg: '#c7672a' },
  { bg: '#fbe6ec', fg: '#c2446b' },
  { bg: '#e2f4f4', fg: '#23868a' },
  { bg: '#f4efe0', fg: '#8a6d1f' }
] as const satisfies readonly AvatarColors[]

/** What stands between a name and what we add to it, such as the organisation. Within a word it is a letter's own. */
const DOTS = /(?<!\p{L})[·•‧∙⋅・]|[·•‧∙⋅・](?!\p{L})/gu

/** The name to show for a person. One who poses as another address is shown by the whole of their own. */
export function displayName(address: MailAddress): string {
  const { name = '', email } = address
  if (posesAsAnother(address)) return email
  return squashWhitespace(name.replace(DOTS, ' ')) || nameFromEmail(email)
}

/** Who wrote a mail. A notice without a title is refused, and the others of its run would be lost with it. */
export function senderName(from: MailAddress): string {
  return displayName(from).trim() || 'Unknown sender'
}

export function posesAsAnother({ name = '', email }: MailAddress): boolean {
  return email !== '' && addressesIn(name).some((address) => !sameEmail(address, email))
}

/** What a reader would take for addresses, in whatever width and with whatever hidden between its letters. */
function addressesIn(name: string): readonly string[] {
  if (!/[@﹫＠]/.test(name)) return []
  const text = visibleText(name.normalize('NFKC')).replace(/ ?@ ?/g, '@').replaceAll('。', '.')
  const words = text.split(/[ <>()[\]"'“”‘’,;:|]/)
  return words.filter((word) => word.lastIndexOf('@') > 0 && word.slice(word.lastIndexOf('@'), -1).includes('.'))
}

export function firstName(address: MailAddress): string {
  return givenName(displayName(address))
}

/** One or two letters that stand for a person. */
export function initials(address: MailAddress): string {
  const words = displayName(address)
    .replace(/[^\p{L}\p{N}\s]/gu, ' ')
    .trim()
    .split(/\s+/)
  const [first = '', last = ''] = [words[0], words.at(-1)]
  if (first === '') return '?'
  if (/[\u3400-\u9fff]/.test(first)) return firstCharacter(first)
  return (words.length === 1 ? firstCharacter(first) : firstCharacter(first) + firstCharacter(last)).toUpperCase()
}

function firstCharacter(word: string): string {
  return Array.from(word)[0] ?? ''
}

/** Whom a list row is about: the sender, or the recipients of the user's own mail. */
export function listCounterpart(
  message: Pick<MailMessage, 'from' | 'to'>,
  outgoing: boolean
): { readonly address: MailAddress; readonly label: string } {
  if (!outgoing) return { address: message.from, label: senderName(message.from) }
  const names = message.to.map(displayName).join(', ') || '(no recipients)'
  return { address: message.to[0] ?? message.from, label: `To: ${names}` }
}

/** The address as a header line has it. */
export function formatAddress({ name, email }: MailAddress): string {
  const plain = name?.trim()
  if (!plain) return email
  const quoted = /[,;<>"@()[\]:\\]/.test(plain) ? `"${plain.replace(/["\\]/g, '')}"` : plain
  return `${quoted} <${email}>`
}

export interface ParsedAddresses {
  readonly addresses: readonly MailAddress[]
  /** What is no address, as it was typed. */
  readonly invalid: readonly string[]
}

/** Reads what the user typed or pasted into an address field. */
export function parseAddressList(input: string): ParsedAddresses {
  const addresses: MailAddress[] = []
  const invalid: string[] = []
  for (const entry of splitAddresses(input)) {
    const address = parseAddress(entry)
    // Without quotes, a name with another address in it is a person whom no comma parts from the next.
    const isTwo = !entry.startsWith('"') && posesAsAnother(address)
    if (isValidEmail(address.email) && !isTwo) {
      addresses.push({ ...address, email: withAsciiDomain(address.email) })
    } else invalid.push(entry)
  }
  return { addresses, invalid }
}

/** Only commas, semicolons and line ends outside quotes separate: "Doe, Jane" is one person. */
export function splitAddresses(input: string): string[] {
  return (input.match(/(?:"[^"]*(?:"|$)|[^",;\n])+/g) ?? [])
    .map((entry) => entry.trim())
    .filter((entry) => entry !== '')
}

function parseAddress(entry: string): MailAddress {
  const open = entry.endsWith('>') ? entry.lastIndexOf('<') : -1
  if (open === -1) return { email: entry }
  const name = entry.slice(0, open).trim().replace(/^"/, '').replace(/"$/, '').trim()
  const email = entry.slice(open + 1, -1).trim()
  return name === '' ? { email } : { name, email }
}

/** The same pair for the same address everywhere, whatever its letter case. */
export function avatarColors(seed: string): AvatarColors {
  let hash = 0
  for (const character of seed.toLowerCase()) hash = (Math.imul(hash, 31) + character.charCodeAt(0)) >>> 0
  return AVATAR_PALETTE[hash % AVATAR_PALETTE.length] ?? AVATAR_PALETTE[0]
}
