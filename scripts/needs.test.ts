/*
 * Checks what needsOf reports for the test files behind a pattern; the result is sorted before
 * comparing, so the expected lists must be in alphabetical order.
 */
import { globSync } from 'node:fs'
import { expect, test } from 'vitest'
import { needsOf } from '../e2e/needs.ts'

test.each([
  ['src/shared/**/*.test.ts', []],
  ['src/renderer/kit/**/*.page.test.tsx', ['chromium']],
  ['host/*.test.ts', ['build', 'chromium', 'openssl']],
  ['src/main/mail/imap/*.test.ts', ['dovecot', 'openssl']],
  ['src/renderer/sync/*.page.test.ts', ['chromium', 'dovecot', 'openssl']]
])('%s needs %j', (pattern, needs) => {
  expect([...needsOf(globSync(pattern))].toSorted()).toEqual(needs)
})
