import type { ReplyDraftRequest, ReplyDraftResult } from '../../../bridge/ai.ts'
import { REPLY_SIGN_IN_MESSAGE } from '../../../shared/reply-options.ts'
import type { AiService } from '../ai-service.ts'
import { ABOUT_THE_MAIL, AiUserError, friendlyMessage, isServiceError } from '../errors.ts'
import type { ChatClient } from '../model/chat-client.ts'
import { compilePatterns } from '../text/compile-patterns.ts'
import { askForJson, type JsonTask } from './json-answer.ts'
import { type ReplyAnswer, readReplyAnswer } from './reply-answer.ts'
import { replyMessages } from './reply-prompt.ts'

const REPLY: JsonTask = {
  name: 'reply draft',
  temperature: 0.3,
  cutShort: 'The AI cut the reply short. Please try again.'
}

const ON_HOLD = 'Pelliwick AI is not available right now, so reply drafts are on hold.'

/** A failure that concerns this mail alone is an answer, so that whoever asks can go on with the next one. */
export async function draftReply(ai: AiService, request: ReplyDraftRequest): Promise<ReplyDraftResult> {
  try {
    return await ai.inBackground(
      request,
      (client) => considerReply(client, request),
      (reason) => {
        throw new AiUserError(reason === 'no-route' ? REPLY_SIGN_IN_MESSAGE : ON_HOLD)
      }
    )
  } catch (error) {
    // A gateway that gives up says nothing about the mail.
    const tooSlow = isServiceError(error, 'timeout') && error.status === undefined
    if (!tooSlow && !isServiceError(error, ...ABOUT_THE_MAIL)) throw error
    return { failed: friendlyMessage(error), ...(tooSlow && { tooSlow }) }
  }
}

/** Whether a mail waits for an answer, and that answer where one is wanted. */
export async function considerReply(client: ChatClient, request: ReplyDraftRequest): Promise<ReplyAnswer> {
  await compilePatterns()
  return askForJson(client, REPLY, replyMessages(request), (json) => readReplyAnswer(json, request))
}
