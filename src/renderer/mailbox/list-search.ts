import type { RowTest } from './conversations.ts'

/**
 * The list's own search: the text as it stands, in subject, sender or preview. An expression finds it in any
 * case as quickly as a look through copies in lower case would, which the first key would have to make.
 */
export function searchTest(search: string): RowTest {
  const text = search.trim()
  if (text === '') return () => true
  const needle = new RegExp(RegExp.escape(text), 'iu')
  return ({ subject, from: { name = '', email }, snippet }) =>
    needle.test(subject) || needle.test(name) || needle.test(email) || needle.test(snippet)
}
