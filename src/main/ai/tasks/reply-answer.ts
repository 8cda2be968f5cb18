import type { ReplyDraftRequest, ReplyDraftResult } from '../../../bridge/ai.ts'
import { MAX_REPLY_DRAFT_CHARS, MAX_REPLY_REASON_CHARS } from '../../../shared/ai-limits.ts'
import { BOLD_WORDS, cutText, squashWhitespace } from '../../../shared/text.ts'
import type { JsonObject } from '../../storage/json-file.ts'
import { ServiceError } from '../errors.ts'

export type ReplyAnswer = Exclude<ReplyDraftResult, { readonly failed: string }>

const NEEDS = ['needed', 'optional', 'none'] as const

/** In the languages that replies are written in. */
const SUBJECT_LINE = /^\s*(?:subject|objet|betreff|asunto|主[题題旨]|件名|제목)\s*[:：][^\n]*\n+/i

/** Has a draft exactly when one is wanted. */
export function readReplyAnswer(
  json: JsonObject,
  { force, optional }: Pick<ReplyDraftRequest, 'force' | 'optional'>
): ReplyAnswer | undefined {
  const need = NEEDS.find((each) => each === textOf(json.reply).trim().toLowerCase())
  if (!need) return undefined
  const reason = cutText(squashWhitespace(textOf(json.reason)), MAX_REPLY_REASON_CHARS)
  const draft = cutText(bodyOnly(textOf(json.draft)), MAX_REPLY_DRAFT_CHARS)
  const wanted = force || need === 'needed' || (need === 'optional' && optional)
  if (!wanted) return { need, reason, draft: '' }
  if (draft !== '') return { need, reason, draft }
  if (!force || need === 'needed') return undefined
  throw new ServiceError(
    'declined',
    `Pelliwick AI found nothing to reply to${reason ? `: ${reason}` : ' in this email.'}`
  )
}

/** Without what models put around a body although they are told not to. */
export function bodyOnly(draft: string): string {
  return draft
    .replace(/\r\n?/g, '\n')
    .replace(/^\s*```[a-z]*\n?/i, '')
    .replace(/\n?```\s*$/, '')
    .replace(BOLD_WORDS, '$1')
    .replace(SUBJECT_LINE, '')
    .replace(/\n{3,}/g, '\n\n')
    .trim()
}

function textOf(value: unknown): string {
  return typeof value === 'string' ? value : ''
}
