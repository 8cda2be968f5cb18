import type { MailAddress } from '../../../shared/email-address.ts'
import { emailKey } from '../../../shared/email-address.ts'
import { plainLetters } from '../../mailbox/lookup/plain-letters.ts'
import type { MessageRow } from '../../store/message-row.ts'

/** Writing to someone tells more than hearing from them. */
const SENT_WEIGHT = 3
const RECEIVED_WEIGHT = 1

/** Addresses that no person reads. */
const NO_REPLY = /(?:^|[.+_-])(?:no-?reply|do-?not-?reply|notifications?|mailer-daemon|bounce)s?[.+_@-]/i

/** Where a mail lies says more than its sender does, who can be forged. */
export type MailPlace = 'sent' | 'discarded' | 'other'

export interface Contact {
  readonly address: MailAddress
  readonly score: number
}

/** The people of all mail, which comes page by page: the closest correspondents first. */
export async function buildContacts(
  pages: Iterable<readonly MessageRow[]> | AsyncIterable<readonly MessageRow[]>,
  own: readonly string[],
  placeOf: (message: MessageRow) => MailPlace
): Promise<readonly Contact[]> {
  const ownAddresses = new Set(own.map(emailKey))
  const people = new Map<string, Contact & { readonly lastDate: number }>()

  const count = (address: MailAddress, weight: number, date: number) => {
    const key = emailKey(address.email)
    if (key === '' || ownAddresses.has(key) || NO_REPLY.test(key)) return
    const known = people.get(key)
    const name = known?.address.name || address.name
    people.set(key, {
      address: { email: known?.address.email ?? address.email.trim(), ...(name && { name }) },
      score: (known?.score ?? 0) + weight,
      lastDate: Math.max(known?.lastDate ?? date, date)
    })
  }

  for await (const messages of pages) {
    for (const message of messages) {
      const { from, to, cc, date, category, hasListUnsubscribe } = message
      const place = placeOf(message)
      if (place === 'discarded') continue
      if (ownAddresses.has(emailKey(from.email))) {
        if (place === 'sent') for (const recipient of [...to, ...cc]) count(recipient, SENT_WEIGHT, date)
      } else if (!hasListUnsubscribe && category !== 'promotions') {
        count(from, RECEIVED_WEIGHT, date)
      }
    }
  }
  return [...people.values()].sort((a, b) => b.score - a.score || b.lastDate - a.lastDate)
}

export const MAX_SUGGESTIONS = 5
const SEPARATOR = /[\s.@_+-]/
/** Between the words of a name. */
const BLANK = /[\s-]+/

/** The contacts that what is being typed may mean. */
export function suggestContacts(
  contacts: readonly Contact[],
  query: string,
  taken: ReadonlySet<string>,
  limit = MAX_SUGGESTIONS
): readonly Contact[] {
  const wanted = plainLetters(query.trim())
  if (wanted === '') return []
  const words = wanted.split(BLANK)
  const found: Contact[] = []
  const others: Contact[] = []
  for (const contact of contacts) {
    if (found.length === limit) break
    const { name = '', email } = contact.address
    if (taken.has(emailKey(email))) continue
    // East Asian names are typed without their blank.
    const spellings = [name, name.replace(/\s/g, ''), email]
    if (spellings.some((text) => hasWordLike(text, wanted))) found.push(contact)
    // "Ann Lee" may be written "Lee, Dr. Ann".
    else if (words.length > 1 && hasWords(plainLetters(name), words)) {
      // By "Ann L", "Lee, Ann (IT)" is meant no less than a stranger called "Ann Long".
      const givenFirst = plainLetters(name).replace(/^([^,]+), ([^ ]+).*/, '$2 $1')
      const matches = givenFirst.startsWith(wanted) ? found : others
      matches.push(contact)
    }
  }
  return [...found, ...others].slice(0, limit)
}

/**
 * Whether "Lee, A" was typed for this person. It means "Ann Lee" as well: a stranger who calls himself "Lee, Ann" must
 * not come before her.
 */
export function isTypedAs({ name = '' }: MailAddress, surname: string, others: string): boolean {
  if (surname === '' || surname.includes('@')) return false
  const surnameFirst = plainLetters(name).replace(/^([^,]+) ([^ ,]+)$/, '$2,$1')
  const [family = '', given = ''] = surnameFirst.split(',')
  return ` ${family} `.includes(` ${plainLetters(surname)} `) && hasWords(given, plainLetters(others).split(BLANK))
}

/** Whether each of the words begins one of the name's own, in any order: "ann a" isn't "lee, ann". */
function hasWords(name: string, words: readonly string[]): boolean {
  const own = name.split(BLANK)
  const count = (among: readonly string[], start: string) => among.filter((word) => word.startsWith(start)).length
  return words.every((start) => count(own, start) >= count(words, start))
}

/** Whether a word of the text, or the text itself, starts so. Runs for thousands of people at every key. */
function hasWordLike(text: string, start: string): boolean {
  const plain = plainLetters(text)
  let position = plain.indexOf(start)
  if (position <= 0 || SEPARATOR.test(start)) return position === 0
  while (position > 0 && !SEPARATOR.test(plain.charAt(position - 1))) position = plain.indexOf(start, position + 1)
  return position > 0
}
