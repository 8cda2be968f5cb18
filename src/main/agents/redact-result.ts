import { changeTexts, WORD_CHARACTER } from '../../shared/result-texts.ts'
import { REDACTION_MARKERS, redactSecrets, replaceSecrets } from '../../shared/secrets/hide-secrets.ts'
import { normalizeText } from '../../shared/secrets/normalize-text.ts'
import { isJsonObject, type JsonObject } from './json-rpc.ts'

const IN_WORD = new RegExp(WORD_CHARACTER, 'u')

/**
 * A lookup's result without its secrets. Each mail is judged as a whole: the subject may say what the number in
 * the text is, and a summary may repeat it without a word.
 */
export function redactResult(value: unknown): unknown {
  if (Array.isArray(value)) return value.map(redactResult)
  if (!isJsonObject(value)) return changeTexts(value, (text) => redactText(text, []))
  if ('subject' in value || 'mail' in value) return redactMail(value)
  return Object.fromEntries(Object.entries(value).map(([name, member]) => [name, redactResult(member)]))
}

type Secret = readonly [value: string, marker: string]

/** A mail, or a to-do with the mail that it came from. */
function redactMail(mail: JsonObject): JsonObject {
  const found = new Map<string, string>()
  const search = (text: string) =>
    replaceSecrets(normalizeText(text), (kind, value) => {
      found.set(value, REDACTION_MARKERS[kind])
      return REDACTION_MARKERS[kind]
    })
  changeTexts(mail, search)
  const body = mail.text ?? mail.preview
  if (typeof body === 'string') search(`${mail.subject}\n${body}`)

  const longestFirst = [...found].toSorted(([a], [b]) => b.length - a.length)
  return changeTexts(mail, (text) => redactText(text, longestFirst))
}

/** A text without secrets keeps its own letters. */
function redactText(text: string, secrets: readonly Secret[]): string {
  const plain = normalizeText(text)
  const hidden = secrets.reduce(hideWord, redactSecrets(plain))
  return hidden === plain ? text : hidden
}

function hideWord(text: string, [value, marker]: Secret): string {
  return text.replaceAll(value, (_, start: number) => {
    const neighbours = text.charAt(start - 1) + text.charAt(start + value.length)
    return IN_WORD.test(neighbours) ? value : marker
  })
}
