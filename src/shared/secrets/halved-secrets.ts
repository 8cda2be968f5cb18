import { MAX_KEY_BLOCK_CHARS, secretsIn } from './hide-secrets.ts'
import { normalizeText } from './normalize-text.ts'

// Half a card number or key is no longer known as one. Whoever cuts a text before its secrets are hidden asks here.

/** Text is searched this far beyond a cut, so that a secret which the cut would halve is still known as one. */
export const OVERHANG_CHARS = MAX_KEY_BLOCK_CHARS + 200

/** With the groups of digits before it; Chinese has no blanks to end a word. Read backwards, it takes one pass. */
const LAST_WORD = /…$(?<=([\p{N} -]*[!-~\p{N}]*…))/u
const OPEN_KEY_BLOCK = /-----BEGIN (?!.*-----END [A-Z ]+-----).*…$/

/** The part of a text before a cut, up to the secret that goes on in the rest. */
export function beforeHalvedSecret(kept: string, rest: string): string {
  const plain = normalizeText(kept)
  const whole = plain + normalizeText(rest, OVERHANG_CHARS)
  const starts = secretsIn(whole).map((secret) => whole.indexOf(secret, plain.length - secret.length + 1))
  const start = Math.min(plain.length, ...starts.filter((index) => index !== -1))
  return start < plain.length ? plain.slice(0, start) : kept
}

/** The same for a mail's preview, whose rest isn't at hand: it ends before whatever might be half a secret. */
export function wholeWordsOf(snippet: string): string {
  const end = OPEN_KEY_BLOCK.exec(snippet)?.[0] ?? LAST_WORD.exec(snippet)?.[1]
  return end ? `${snippet.slice(0, -end.length)}…` : snippet
}
