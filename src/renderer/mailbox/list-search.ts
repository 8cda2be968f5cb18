import type { MailAddress } from '../../shared/email-address.ts'
import { foldedPattern } from '../kit/fold.ts'
import type { RowTest } from './conversations.ts'

/**
 * The list's own search: the text as it stands, in subject, sender or preview. An expression finds it in any
 * case as quickly as a look through folded copies would, which the first key would have to make.
 * Recipients count only where rows name them: elsewhere the user's own name would find everything.
 */
export function searchTest(search: string, outgoing: boolean): RowTest {
  const text = search.trim()
  if (text === '') return () => true
  const needle = foldedPattern(text)
  const names = ({ name = '', email }: MailAddress) => needle.test(name) || needle.test(email)
  return ({ subject, from, to, cc, snippet }) =>
    needle.test(subject) || names(from) || needle.test(snippet) || (outgoing && (to.some(names) || cc.some(names)))
}
