import type { ChatParams, Completion } from '../model/chat.ts'
import { type ChatClient, FIRST_BYTE_TIMEOUT_MS } from '../model/chat-client.ts'
import { serviceFilterError } from '../service-errors.ts'
import type { Run } from '../streamed-runs.ts'

/** Asks the model for a run. An answer that a filter has ended is a failure, however much of it was shown. */
export async function streamAnswer(client: ChatClient, params: ChatParams, run: Run): Promise<Completion> {
  const completion = await client.stream(params, { ...run, firstByteTimeoutMs: FIRST_BYTE_TIMEOUT_MS })
  if (completion.finishReason === 'sensitive') throw serviceFilterError()
  return completion
}
