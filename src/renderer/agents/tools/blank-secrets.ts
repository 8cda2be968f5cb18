import { GENERIC, STRONG } from '../../../shared/secrets/code-words.ts'
import { wholeWordsOf } from '../../../shared/secrets/halved-secrets.ts'
import { REDACTION_MARKERS, secretsIn } from '../../../shared/secrets/hide-secrets.ts'
import { normalizeText } from '../../../shared/secrets/normalize-text.ts'
import { withoutStoredCode } from '../../mailbox/lookup/hide-code.ts'
import type { MessageRow } from '../../store/message-row.ts'

/** No word that is searched for holds one. */
const BLANK = '\n'

/** Searches share their rows, and a common word is found in thousands. */
const knownSecrets = new WeakMap<MessageRow, readonly string[]>()

/**
 * A mail as an agent's search sees it. Were its secrets searched, too, an agent could spell them out a character
 * at a time from what is found.
 */
export async function blankSecrets(row: MessageRow, terms: readonly string[]): Promise<MessageRow> {
  const texts = { subject: row.subject, snippet: wholeWordsOf(row.snippet) }
  const whole = `${texts.subject}\n${texts.snippet}`
  const secrets = knownSecrets.get(row) ?? secretsIn(normalizeText(whole)).toSorted((a, b) => b.length - a.length)
  knownSecrets.set(row, secrets)
  // Only the body tells for sure which number is a code, and few searches and few mails need it read.
  const mayTouchCode = terms.some((term) => /\d/.test(term)) && speaksOfCode(row, whole)
  if (secrets.length === 0 && !mayTouchCode) return { ...row, ...texts }

  const blank = (text: string) => secrets.reduce((rest, secret) => rest.replaceAll(secret, BLANK), normalizeText(text))
  const blanked = [texts.subject, texts.snippet].map(blank)
  const hidden = mayTouchCode ? await withoutStoredCode(blanked, row) : blanked
  const [subject = '', snippet = ''] = hidden.map((text) => text.replaceAll(REDACTION_MARKERS.code, BLANK))
  return { ...row, subject, snippet }
}

function speaksOfCode({ category }: MessageRow, text: string): boolean {
  return category === 'verification' || STRONG.mention.test(text) || GENERIC.mention.test(text)
}
