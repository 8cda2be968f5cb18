import type { TextAnswer } from '../../../bridge/ai.ts'
import { type Placeholders, placeholders } from '../../../shared/secrets/hide-secrets.ts'
import { BOLD_WORDS } from '../../../shared/text.ts'
import { AiUserError, friendlyMessage, logAiError } from '../errors.ts'
import type { ChatParams, Completion } from '../model/chat.ts'
import type { ChatClient } from '../model/chat-client.ts'
import type { PromptText } from '../prompt-text.ts'
import { serviceFilterError } from '../service-errors.ts'

/** A task that turns a piece of text into another, which the user gets to keep. */
export interface PlainTextTask {
  /** For the log. */
  readonly name: string
  readonly system: PromptText
  readonly maxTokens: number
  readonly temperature: number
  readonly timeoutMs: number
  /** The tag around the text in the prompt; models like to put it around their answer, too. */
  readonly tag: string
  readonly messages: {
    /** The service ends an answer where the quota ends, so this one names the quota. */
    readonly cutShort: string
    readonly cutShortOwnKey: string
    readonly unfinished: string
    readonly empty: string
    /** For a task that has to keep all that was hidden from the model. */
    readonly secretLost?: string
  }
}

const FENCED = /^```[a-z]*\r?\n(.*)```$/is

/** Asks for the whole answer at once. The secrets that `userMessage` has hidden are back in it. */
export async function askForPlainText(
  client: ChatClient,
  task: PlainTextTask,
  userMessage: (secrets: Placeholders) => PromptText
): Promise<TextAnswer> {
  const secrets = placeholders()
  const content = userMessage(secrets)
  const completion = await requestPlainText(client, task, [
    { role: 'system', content: task.system },
    { role: 'user', content }
  ])
  const answer = secrets.restore(plainTextAnswer(completion, task, client))
  // The text's own asterisks stay.
  const text = content.includes('**') ? answer : answer.replace(BOLD_WORDS, '$1')
  if (task.messages.secretLost !== undefined && !secrets.areAllIn(text)) throw new AiUserError(task.messages.secretLost)
  return { text }
}

async function requestPlainText(
  client: ChatClient,
  { name, maxTokens, temperature, timeoutMs }: PlainTextTask,
  messages: ChatParams['messages']
): Promise<Completion> {
  try {
    return await client.complete({ messages, max_tokens: maxTokens, temperature }, { timeoutMs })
  } catch (error) {
    logAiError(`${name} request failed`, error)
    throw error instanceof AiUserError ? error : new AiUserError(friendlyMessage(error))
  }
}

/** Half an answer would pass for a whole one, and take the place of the user's text. */
function plainTextAnswer(
  { content, finishReason = 'stop' }: Completion,
  { tag, messages }: PlainTextTask,
  { capsAtQuota }: ChatClient
): string {
  if (finishReason === 'sensitive') throw serviceFilterError()
  if (finishReason === 'length') throw new AiUserError(capsAtQuota ? messages.cutShort : messages.cutShortOwnKey)
  if (finishReason !== 'stop') throw new AiUserError(messages.unfinished)
  const text = unwrap(content.trim(), tag)
  if (text === '') throw new AiUserError(messages.empty)
  return text
}

/** Takes off one code fence or one pair of tags around the whole answer. */
function unwrap(answer: string, tag: string): string {
  const fenced = FENCED.exec(answer)?.[1]
  // An answer that begins with one block of code and ends with another is not wrapped.
  if (fenced !== undefined && !/^```/m.test(fenced)) return fenced.trim()
  return new RegExp(`^<${tag}>(.*)</${tag}>$`, 'is').exec(answer)?.[1]?.trim() ?? answer
}
