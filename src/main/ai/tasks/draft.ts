/*
 * Writes a mail body with a model and reports how it ended as one final event. The request is
 * checked first, so an impossible one costs no call. The answer is then streamed through `run`,
 * and the complete text is cleaned by `bodyOnly`. The final `text` can thus differ from the
 * streamed pieces and is the one to keep. Problems found here come back as `error` events, while
 * whatever the service throws passes on to the caller.
 */
import type { DraftRequest } from '../../../bridge/ai.ts'
import type { AiService } from '../ai-service.ts'
import type { Run } from '../streamed-runs.ts'
import { draftMessages } from './draft-prompt.ts'
import { WRITING_SIGN_IN_MESSAGE } from './edit-text.ts'
import { bodyOnly } from './reply-answer.ts'
import { streamAnswer } from './stream-answer.ts'

const DRAFT_MAX_TOKENS = 4000

const EMPTY_DRAFT_MESSAGE = 'The AI returned an empty draft. Please try again.'
const CUT_REWRITE_MESSAGE = 'The AI cut the draft short, so your text stays. Select a part of it and try again.'

type FinalEvent =
  { readonly type: 'done'; readonly text: string } | { readonly type: 'error'; readonly message: string }

/** Streams the body of a mail, as plain text. */
export async function writeDraft(
  ai: Pick<AiService, 'askedByUser'>,
  request: DraftRequest,
  run: Run
): Promise<FinalEvent> {
  const problem = validateDraftRequest(request)
  if (problem !== null) return { type: 'error', message: problem }
  // The clock is read inside the callback, so the prompt carries the time at which the work
  // starts, not the time of the request.
  const { content, finishReason } = await ai.askedByUser(WRITING_SIGN_IN_MESSAGE, (client) =>
    streamAnswer(client, { messages: draftMessages(request, Date.now()), max_tokens: DRAFT_MAX_TOKENS }, run)
  )
  // Any other draft can be finished by hand, but this one would take the place of a text that was whole.
  if (request.mode === 'rewrite' && finishReason === 'length') return { type: 'error', message: CUT_REWRITE_MESSAGE }
  // The test for emptiness comes after the cleaning, so an answer of white space alone is an error
  // too.
  const text = bodyOnly(content)
  return text === '' ? { type: 'error', message: EMPTY_DRAFT_MESSAGE } : { type: 'done', text }
}

/**
 * Returns the sentence to show, or null when the request can go out. A reply or forward needs the
 * original mail, and a rewrite needs a draft that isn't blank; a new mail needs neither.
 */
function validateDraftRequest({ mode, original, currentDraft = '' }: DraftRequest): string | null {
  if ((mode === 'reply' || mode === 'forward') && !original) {
    return 'The original email is missing, so there is nothing to reply to or forward.'
  }
  return mode === 'rewrite' && currentDraft.trim() === '' ? 'There is no draft to rewrite yet.' : null
}
