import { existsSync, readFileSync } from 'node:fs'
import { dirname, resolve } from 'node:path'

/** What some tests can't do without: a program of the system, or Pelliwick itself, built. */
export type Need = 'chromium' | 'dovecot' | 'openssl' | 'ip' | 'build'

/** How a file shows that it uses one. */
const SIGNS: readonly (readonly [RegExp, ...Need[]])[] = [
  [/from 'playwright-core'/, 'chromium'],
  [/\binject\('(?:dovecot|pageBackEnd)'\)|(?<!function )\bstartDovecot\(/, 'dovecot', 'openssl'],
  [/\('openssl',/, 'openssl'],
  [/\bip link set\b/, 'ip'],
  [/'host', 'start\.ts'/, 'build']
]

const TYPE_IMPORT = /^import type [^']*'[^']*'/gm
/** Imported, or started as a script. */
const NAMED_FILE = /(?<=')[\w./-]+\.tsx?(?=')/g

/** What these test files need, by their own text and that of every file they lead to. */
export function needsOf(testFiles: readonly string[]): ReadonlySet<Need> {
  const needs = new Set<Need>(testFiles.some((file) => file.includes('.page.test.')) ? ['chromium'] : [])
  const files = new Set(testFiles)
  for (const file of files) {
    const source = readFileSync(file, 'utf8').replace(TYPE_IMPORT, '')
    for (const [sign, ...programs] of SIGNS) if (sign.test(source)) for (const each of programs) needs.add(each)
    for (const [name] of source.matchAll(NAMED_FILE)) {
      const named = resolve(dirname(file), name)
      if (existsSync(named)) files.add(named)
    }
  }
  // Network namespaces are Linux's own; elsewhere their test is skipped.
  if (process.platform !== 'linux') needs.delete('ip')
  return needs
}
