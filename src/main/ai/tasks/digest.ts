/*
 * Turns one mail into a digest. `digest` is the way in: it hands `digestMail` to the AI service as
 * background work, falls back to the offline digest, and makes a `failed` answer of service errors
 * about the mail. `digestMail` builds the prompt and reads the model's JSON against the same mail.
 */
import type { DigestAnswer, DigestRequest, DigestResult } from '../../../bridge/ai.ts'
import type { AiService } from '../ai-service.ts'
import { ABOUT_THE_MAIL, friendlyMessage, isServiceError } from '../errors.ts'
import type { ChatClient } from '../model/chat-client.ts'
import { compilePatterns } from '../text/compile-patterns.ts'
import { readDigestAnswer } from './digest-answer.ts'
import { readDigestMail } from './digest-mail.ts'
import { digestMessages } from './digest-prompt.ts'
import { askForJson, type JsonTask } from './json-answer.ts'
import { heuristicDigest } from './offline-digest.ts'

const DIGEST: JsonTask = {
  name: 'digest',
  temperature: 0.1,
  cutShort: 'The AI cut the digest short. Please try again.'
}

/** The AI's digest, or the offline one while no AI can run. */
export async function digest(ai: AiService, request: DigestRequest): Promise<DigestAnswer> {
  try {
    // The `await` keeps a rejection inside this `try`; a bare `return` would carry it past the
    // `catch`. A reason that is an object is itself the answer, and any other reason leads to the
    // offline digest.
    return await ai.inBackground<DigestAnswer>(
      request,
      (client) => digestMail(client, request),
      (reason) => (typeof reason === 'object' ? reason : heuristicDigest(request))
    )
  } catch (error) {
    if (!isServiceError(error, ...ABOUT_THE_MAIL)) throw error
    return { failed: friendlyMessage(error) }
  }
}

/** A mail's summary, category, labels, links and to-do, as a model sees them. */
export async function digestMail(client: ChatClient, request: DigestRequest): Promise<DigestResult> {
  // Read once, so that the prompt and the reading of the answer work from the same mail.
  const mail = readDigestMail(request.mail)
  await compilePatterns()
  return askForJson(client, DIGEST, digestMessages(request, mail), (json) => readDigestAnswer(json, request, mail))
}
