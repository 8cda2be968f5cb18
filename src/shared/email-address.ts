export interface MailAddress {
  readonly name?: string
  readonly email: string
}

const MAX_EMAIL_LENGTH = 254
const MAX_LOCAL_PART_LENGTH = 64

const LOCAL_PART = /^[\w`!#$%&'*+/=?^{|}~-]+(?:\.[\w`!#$%&'*+/=?^{|}~-]+)*$/
const DOMAIN_LABEL = /^[a-z\d](?:[a-z\d-]{0,61}[a-z\d])?$/i
/** Nothing in it that a URL would take for more than a host, and no quotation mark that was copied along. */
const INTERNATIONAL_DOMAIN = /^(?:[\w.-]|[^\p{ASCII}\p{Quotation_Mark}])+$/u
const TLD = /^(?:[a-z]{2,63}|xn--[a-z\d-]{1,59})$/i

/** Whether the text is an address that mail can be sent to: a plain local part at a domain name. */
export function isValidEmail(value: string): boolean {
  const email = withAsciiDomain(value.trim())
  if (email === '' || email.length > MAX_EMAIL_LENGTH) return false
  const at = email.lastIndexOf('@')
  if (at < 1 || at > MAX_LOCAL_PART_LENGTH) return false
  if (!LOCAL_PART.test(email.slice(0, at))) return false
  const labels = email.slice(at + 1).split('.')
  const last = labels.at(-1) ?? ''
  return labels.length >= 2 && labels.every((label) => DOMAIN_LABEL.test(label)) && TLD.test(last)
}

/** An address as one compares it. */
export function emailKey(email: string): string {
  return email.trim().toLowerCase()
}

/** A domain with letters of other alphabets in its `xn--…` form: mail is sent to that, and it can't deceive. */
export function withAsciiDomain(email: string): string {
  const at = email.lastIndexOf('@') + 1
  const domain = email.slice(at)
  if (!INTERNATIONAL_DOMAIN.test(domain) || !/\P{ASCII}/u.test(domain)) return email
  return email.slice(0, at) + (URL.parse(`http://${domain}`)?.hostname ?? domain)
}

export function sameEmail(a: string, b: string): boolean {
  return emailKey(a) === emailKey(b)
}

/** The text before the first "@", which names a person well enough where no name is known. */
export function nameFromEmail(email: string): string {
  return email.split('@', 1)[0] || email
}
