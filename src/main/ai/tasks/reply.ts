import type { ReplyDraftRequest, ReplyDraftResult } from '../../../bridge/ai.ts'
import { REPLY_SIGN_IN_MESSAGE } from '../../../shared/reply-options.ts'
import type { AiService } from '../ai-service.ts'
import { AiUserError, friendlyMessage, isServiceError, logAiError, ServiceError } from '../errors.ts'
import { JSON_ANSWER } from '../model/chat.ts'
import type { ChatClient } from '../model/chat-client.ts'
import { serviceFilterError } from '../service-errors.ts'
import { compilePatterns } from '../text/compile-patterns.ts'
import { type ReplyAnswer, readReplyAnswer } from './reply-answer.ts'
import { replyMessages } from './reply-prompt.ts'

const REPLY_MAX_TOKENS = 4000
const REPLY_TEMPERATURE = 0.3
const REPLY_TIMEOUT_MS = 60_000

const REFUSALS = {
  'no-route': REPLY_SIGN_IN_MESSAGE,
  paused: 'Pelliwick AI is not available right now, so reply drafts are on hold.'
} as const

/** A failure that concerns this mail alone is an answer, so that whoever asks can go on with the next one. */
export async function draftReply(ai: AiService, request: ReplyDraftRequest): Promise<ReplyDraftResult> {
  try {
    return await ai.inBackground(
      request,
      (client) => considerReply(client, request),
      (reason) => {
        throw new AiUserError(REFUSALS[reason])
      }
    )
  } catch (error) {
    if (!isServiceError(error, 'filter', 'truncated', 'bad-response', 'declined', 'input')) throw error
    return { failed: friendlyMessage(error) }
  }
}

/** Whether a mail waits for an answer, and that answer where one is wanted. */
export async function considerReply(client: ChatClient, request: ReplyDraftRequest): Promise<ReplyAnswer> {
  await compilePatterns()
  const { content, finishReason } = await client
    .complete(
      {
        messages: replyMessages(request),
        max_tokens: REPLY_MAX_TOKENS,
        temperature: REPLY_TEMPERATURE,
        response_format: JSON_ANSWER
      },
      { timeoutMs: REPLY_TIMEOUT_MS }
    )
    .catch((error: unknown) => {
      logAiError('reply draft request failed', error)
      throw error
    })
  if (finishReason === 'sensitive') throw serviceFilterError()
  if (finishReason === 'length') throw new ServiceError('truncated', 'The AI cut the reply short. Please try again.')
  try {
    return readReplyAnswer(content, request)
  } catch (error) {
    // Never the content: it is about the user's mail.
    const facts = `${content.length} chars, finish_reason=${finishReason}`
    if (!isServiceError(error, 'declined')) logAiError('reply draft unreadable', facts)
    throw error
  }
}
