import type { ReplyDraftRequest, ReplyDraftResult } from '../../../bridge/ai.ts'
import { MAX_REPLY_DRAFT_CHARS, MAX_REPLY_REASON_CHARS } from '../../../shared/ai-limits.ts'
import { cutText, squashWhitespace } from '../../../shared/text.ts'
import { ServiceError } from '../errors.ts'
import { extractJsonObject } from '../json.ts'
import { serviceBadResponse } from '../service-errors.ts'

export type ReplyAnswer = Exclude<ReplyDraftResult, { readonly failed: string }>

const NEEDS = ['needed', 'optional', 'none'] as const

/** Has a draft exactly when one is wanted. */
export function readReplyAnswer(
  content: string,
  { force, optional }: Pick<ReplyDraftRequest, 'force' | 'optional'>
): ReplyAnswer {
  const answer = parseReplyContent(content)
  const { need, reason, draft } = answer
  const wanted = force || need === 'needed' || (need === 'optional' && optional)
  if (!wanted) return { ...answer, draft: '' }
  if (draft !== '') return answer
  if (!force || need === 'needed') throw serviceBadResponse()
  throw new ServiceError(
    'declined',
    `Pelliwick AI found nothing to reply to${reason ? `: ${reason}` : ' in this email.'}`
  )
}

function parseReplyContent(content: string): ReplyAnswer {
  const { reply, reason, draft } = extractJsonObject(content) ?? {}
  const need = NEEDS.find((each) => each === textOf(reply).trim().toLowerCase())
  if (!need) throw serviceBadResponse()
  return {
    need,
    reason: cutText(squashWhitespace(textOf(reason)), MAX_REPLY_REASON_CHARS),
    draft: cutText(bodyOnly(textOf(draft)), MAX_REPLY_DRAFT_CHARS)
  }
}

/** Without what models put around a body although they are told not to. */
function bodyOnly(draft: string): string {
  return draft
    .replace(/\r\n?/g, '\n')
    .replace(/^\s*```[a-z]*\n?/i, '')
    .replace(/\n?```\s*$/, '')
    .replace(/^\s*subject *:[^\n]*\n+/i, '')
    .replace(/\n{3,}/g, '\n\n')
    .trim()
}

function textOf(value: unknown): string {
  return typeof value === 'string' ? value : ''
}
