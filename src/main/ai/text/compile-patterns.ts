import { setImmediate as nextTurn } from 'node:timers/promises'
import { GENERIC, STRONG, SUBJECT_VERIFY_TRAILING } from '../../../shared/secrets/code-words.ts'
import { CODE_AFTER_WORD, CODE_BEFORE_PHRASE, PASSWORD } from '../../../shared/secrets/secret-patterns.ts'

/** Those that know the letters of all scripts. */
const COSTLY: readonly RegExp[] = [
  PASSWORD,
  CODE_AFTER_WORD,
  CODE_BEFORE_PHRASE,
  SUBJECT_VERIFY_TRAILING,
  ...[STRONG, GENERIC].flatMap(({ mention, after, before }) => [mention, after, before])
]

/** V8 compiles a pattern once for Latin-1 texts and once for all others, and to machine code only for a long one. */
const SAMPLES = ['a', '’'].map((character) => character.repeat(1024))

let compiled: Promise<void> | undefined

/** A pattern is compiled at its first use. All within the first mail, that would hold up the process noticeably. */
export function compilePatterns(): Promise<void> {
  compiled ??= compileOneByOne()
  return compiled
}

async function compileOneByOne(): Promise<void> {
  for (const pattern of COSTLY) {
    for (const sample of SAMPLES) {
      sample.search(pattern)
      await nextTurn()
    }
  }
}
