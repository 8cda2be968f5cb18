import type { DigestRequest, DigestResult } from '../../../bridge/ai.ts'
import type { ChatClient } from '../model/chat-client.ts'
import { compilePatterns } from '../text/compile-patterns.ts'
import { readDigestAnswer } from './digest-answer.ts'
import { readDigestMail } from './digest-mail.ts'
import { digestMessages } from './digest-prompt.ts'
import { askForJson, type JsonTask } from './json-answer.ts'

const DIGEST: JsonTask = {
  name: 'digest',
  temperature: 0.1,
  cutShort: 'The AI cut the digest short. Please try again.'
}

/** A mail's summary, category, labels, links and to-do, as a model sees them. */
export async function digestMail(client: ChatClient, request: DigestRequest): Promise<DigestResult> {
  const mail = readDigestMail(request.mail)
  await compilePatterns()
  return askForJson(client, DIGEST, digestMessages(request, mail), (json) => readDigestAnswer(json, request, mail))
}
