import { expect, test } from 'vitest'
import { latinKey } from './latin-key.ts'

test.each([
  ['ت', 'KeyJ', false, 'j'],
  ['К', 'KeyR', true, 'R'],
  ['ظ', 'Slash', false, '/'],
  ['؟', 'Slash', true, '?'],
  // On a French keyboard, and a German one.
  ['a', 'KeyQ', false, 'a'],
  ['é', 'Digit2', false, 'é'],
  ['-', 'Slash', false, '-'],
  ['ArrowDown', 'ArrowDown', false, 'ArrowDown']
])('%s on the key %s, Shift %s: %s', (key, code, shiftKey, expected) => {
  expect(latinKey({ key, code, shiftKey })).toBe(expected)
})
