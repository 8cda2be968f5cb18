import { SCHOOL_DIRECTORY, type School } from '../../shared/schools.ts'
import { plainLetters } from '../mailbox/lookup/plain-letters.ts'

// Loads the whole directory: import this module with the screen that searches it.

const MAX_RESULTS = 100
const DEFAULT_RESULTS = 30

const STOP_WORDS: ReadonlySet<string> = new Set('of the and in at de der des di del du et la le van von'.split(' '))

interface IndexedSchool {
  readonly school: School
  readonly name: string
  readonly keys: readonly string[]
}

const searchIndex: readonly IndexedSchool[] = SCHOOL_DIRECTORY.map((school) => {
  const words = school.name.match(/[\p{L}\p{N}]+/gu) ?? []
  const mainWords = words.filter((word) => !STOP_WORDS.has(word.toLowerCase()))
  return {
    school,
    name: plainLetters(school.name),
    keys: [...[...school.aliases, initials(words), initials(mainWords)].map(plainLetters), ...school.domains]
  }
})

const collator = new Intl.Collator()

/** The schools that a name, an abbreviation, a domain or a whole address leads to, best first. */
export function searchSchools(query: string, limit: number = DEFAULT_RESULTS): School[] {
  const typed = plainLetters(query.trim())
  const needle = typed.slice(typed.lastIndexOf('@') + 1)
  const count = Math.min(Math.max(Math.trunc(limit), 0), MAX_RESULTS)
  if (needle === '' || count === 0) return []
  const parts = needle.split(/\s+/)
  const byScore: [School[], School[], School[]] = [[], [], []]
  for (const entry of searchIndex) {
    const score = scoreOf(entry, needle, parts)
    if (score !== null) byScore[score].push(entry.school)
  }
  // One letter matches most schools: only those that will be shown are worth sorting.
  const results: School[] = []
  for (const schools of byScore) {
    if (results.length < count) results.push(...schools.sort((a, b) => collator.compare(a.name, b.name)))
  }
  return results.slice(0, count)
}

function scoreOf({ school, name, keys }: IndexedSchool, needle: string, parts: readonly string[]): 0 | 1 | 2 | null {
  if (name === needle || keys.includes(needle)) return 0
  if (name.startsWith(needle) || keys.some((key) => key.startsWith(needle))) return 1
  // Students often have their address below the school's domain.
  if (school.domains.some((domain) => needle.endsWith(`.${domain}`))) return 1
  return keys.some((key) => key.includes(needle)) || parts.every((part) => name.includes(part)) ? 2 : null
}

function initials(words: readonly string[]): string {
  return words.map((word) => Array.from(word)[0] ?? '').join('')
}
