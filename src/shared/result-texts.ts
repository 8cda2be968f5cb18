/** Ids must come back unchanged, and a code may look like a year. */
const KEPT_MEMBERS: ReadonlySet<string> = new Set(['id', 'mailId', 'date', 'start', 'end', 'due'])

/** What continues a word. Chinese and Japanese put no blank around a code. */
export const WORD_CHARACTER = '[\\p{Script=Latin}\\p{N}]'

/** A copy of what an agent is told, with every text changed but its ids and dates. */
export function changeTexts<Value>(value: Value, change: (text: string) => string): Value {
  if (typeof value === 'string') return change(value) as Value
  if (Array.isArray(value)) return value.map((item) => changeTexts(item, change)) as Value
  if (typeof value !== 'object' || value === null) return value
  const members = Object.entries(value).map(([name, member]) => {
    return [name, typeof member === 'string' && KEPT_MEMBERS.has(name) ? member : changeTexts(member, change)]
  })
  return Object.fromEntries(members) as Value
}
