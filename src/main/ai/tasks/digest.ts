import type { DigestRequest, DigestResult } from '../../../bridge/ai.ts'
import { logAiError } from '../errors.ts'
import { JSON_ANSWER } from '../model/chat.ts'
import type { ChatClient } from '../model/chat-client.ts'
import { serviceFilterError, serviceTruncatedError } from '../service-errors.ts'
import { compilePatterns } from '../text/compile-patterns.ts'
import { readDigestAnswer } from './digest-answer.ts'
import { readDigestMail } from './digest-mail.ts'
import { digestMessages } from './digest-prompt.ts'

const DIGEST_MAX_TOKENS = 4000
const DIGEST_TEMPERATURE = 0.1
const DIGEST_TIMEOUT_MS = 60_000

/** A mail's summary, category, labels, links and to-do, as a model sees them. */
export async function digestMail(client: ChatClient, request: DigestRequest): Promise<DigestResult> {
  const mail = readDigestMail(request.mail)
  await compilePatterns()
  const { content, finishReason } = await client.complete(
    {
      messages: digestMessages(request, mail),
      max_tokens: DIGEST_MAX_TOKENS,
      temperature: DIGEST_TEMPERATURE,
      response_format: JSON_ANSWER
    },
    { timeoutMs: DIGEST_TIMEOUT_MS }
  )
  if (finishReason === 'sensitive') throw serviceFilterError()
  if (finishReason === 'length') throw serviceTruncatedError()
  try {
    return readDigestAnswer(content, request, mail)
  } catch (error) {
    // Never the content: it is about the user's mail.
    logAiError('digest unreadable', `${content.length} chars, finish_reason=${finishReason}`)
    throw error
  }
}
