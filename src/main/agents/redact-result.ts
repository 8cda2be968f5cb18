import type { AgentResult } from '../../bridge/agents.ts'
import { changeTexts, WORD_CHARACTER } from '../../shared/result-texts.ts'
import { REDACTION_MARKERS, redactSecrets, replaceSecrets } from '../../shared/secrets/hide-secrets.ts'
import { normalizeText } from '../../shared/secrets/normalize-text.ts'

const IN_WORD = new RegExp(WORD_CHARACTER, 'u')

/**
 * A lookup's result without its secrets. Each mail is judged as a whole: the subject may say what the number in
 * the text is, and a summary may repeat it without a word.
 */
export function redactResult(result: AgentResult): AgentResult {
  if ('text' in result) return redactTogether(result, `${result.subject}\n${result.text}`)
  if ('emails' in result) {
    const emails = result.emails.map((mail) => redactTogether(mail, `${mail.subject}\n${mail.preview}`))
    return { ...result, emails }
  }
  if ('todos' in result) return { ...result, todos: result.todos.map((todo) => redactTogether(todo)) }
  return redactTogether(result)
}

type Secret = readonly [value: string, marker: string]

/** What is a secret in one of the texts, or in the words that belong together, is hidden in all of them. */
function redactTogether<Told extends object>(told: Told, words = ''): Told {
  const found = new Map<string, string>()
  const search = (text: string) =>
    replaceSecrets(normalizeText(text), (kind, value) => {
      found.set(value, REDACTION_MARKERS[kind])
      return REDACTION_MARKERS[kind]
    })
  changeTexts(told, search)
  search(words)

  const longestFirst = [...found].toSorted(([a], [b]) => b.length - a.length)
  return changeTexts(told, (text) => redactText(text, longestFirst))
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
