/*
 * Answers one step of a chat. `assist` refuses a request without an open question, then passes the
 * model's words to the page through a scanner that holds tool calls back. Once the answer is
 * complete, its whole content is split again into text and call, and these alone decide the final
 * event.
 */
import type { AssistantRequest } from '../../../bridge/ai.ts'
import type { ToolCall } from '../../../shared/tool-call.ts'
import type { AiService } from '../ai-service.ts'
import type { Run } from '../streamed-runs.ts'
import { buildAssistantMessages } from './assistant-messages.ts'
import { ASSISTANT_SYSTEM_PROMPT } from './assistant-prompt.ts'
import { streamAnswer } from './stream-answer.ts'
import { type Reply, splitReply, ToolCallScanner } from './tool-calls.ts'

const ASSISTANT_MAX_TOKENS = 4000
const ASSISTANT_TEMPERATURE = 0.3

const ASSISTANT_SIGN_IN_MESSAGE = 'Sign in to Pelliwick AI in Settings → Account to chat about your email.'
const NOTHING_TO_ANSWER_MESSAGE = 'There is nothing to answer yet. Type a question first.'
const EMPTY_REPLY_MESSAGE = 'Pelliwick AI returned an empty answer. Please try again.'
const NO_ANSWER_MESSAGE = 'Pelliwick AI could not finish this answer. Try asking in a different way.'

type FinalEvent =
  | { readonly type: 'tool-call'; readonly text: string; readonly call: ToolCall }
  | { readonly type: 'done'; readonly text: string }
  | { readonly type: 'error'; readonly message: string }

/** One step of a chat: an answer, or a lookup that the page makes before it asks again. Nothing is kept here. */
export async function assist(
  ai: Pick<AiService, 'askedByUser'>,
  request: AssistantRequest,
  { signal, onDelta }: Run
): Promise<FinalEvent> {
  if (!hasQuestion(request)) return { type: 'error', message: NOTHING_TO_ANSWER_MESSAGE }
  // The scanner remembers what it holds back between two pieces, so each answer needs its own.
  const scanner = new ToolCallScanner()
  const show = (piece: string) => {
    const visible = scanner.push(piece)
    if (visible !== '') onDelta(visible)
  }
  const { content } = await ai.askedByUser(ASSISTANT_SIGN_IN_MESSAGE, (client) => {
    const messages = [{ role: 'system', content: ASSISTANT_SYSTEM_PROMPT } as const, ...buildAssistantMessages(request)]
    const params = { messages, max_tokens: ASSISTANT_MAX_TOKENS, temperature: ASSISTANT_TEMPERATURE }
    return streamAnswer(client, params, { signal, onDelta: show })
  })
  // Splitting the full content, not what was shown, also recovers an ending that the scanner was
  // still holding back, such as the "<" of '1 <'.
  return finalEvent(splitReply(content), request.allowTools)
}

function hasQuestion({ turns }: AssistantRequest): boolean {
  // A tool result may also come last, since the model then goes on from it. An empty list of turns
  // fails the first test.
  return turns.some(({ role }) => role === 'user') && turns.at(-1)?.role !== 'assistant'
}

function finalEvent({ text, call }: Reply, allowTools: boolean): FinalEvent {
  // An allowed call wins over the text, which travels along with it. A forbidden call is dropped
  // in favour of the text.
  if (call && allowTools) return { type: 'tool-call', text, call }
  if (text !== '') return { type: 'done', text }
  return { type: 'error', message: call ? NO_ANSWER_MESSAGE : EMPTY_REPLY_MESSAGE }
}
