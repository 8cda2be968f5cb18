import type { TextAnswer } from '../../bridge/ai.ts'
import { findCodes, UNKNOWN_MAIL } from '../../shared/secrets/hide-codes.ts'
import { placeholders, secretsIn } from '../../shared/secrets/hide-secrets.ts'

// The main process hides what it finds in the piece that it gets. A code that was selected without its label, or
// that only its mail's subject tells of, is known as one here alone.

/** Less of a secret is a word or a number like any other. */
const MIN_PART_CHARS = 4

/** Asks about a piece of text without these secrets; they are back in the answer. */
export async function askWithout(
  known: readonly string[],
  text: string,
  ask: (text: string) => Promise<TextAnswer>
): Promise<string> {
  if (known.length === 0) return (await ask(text)).text
  const secrets = placeholders()
  return secrets.restore((await ask(secrets.hide(text, known))).text)
}

/** What the words around a selection show to be secret; the selection itself, when it is a part of that. */
export function secretsAround(selected: string, context: string): readonly string[] {
  const secrets = [...secretsIn(context), ...findCodes({ ...UNKNOWN_MAIL, text: context })]
  const isPart = selected.length >= MIN_PART_CHARS && secrets.some((secret) => secret.includes(selected))
  return isPart ? [selected] : secrets
}
