/*
 * Turns a queued draft into the plain fields that travel through the account sync, and reads such
 * fields back. Decoding takes unknown data, cuts its texts to limits and gives either a complete
 * reply or undefined, so that callers never meet a half-filled one. This device's own bookkeeping
 * stays out of the data; whoever stores a decoded draft adds it anew.
 */
import { MAX_REPLY_DRAFT_CHARS, MAX_REPLY_REASON_CHARS } from '../../../../shared/ai-limits.ts'
import { emailKey, type MailAddress } from '../../../../shared/email-address.ts'
import { MAX_MESSAGE_ID_CHARS } from '../../../../shared/mail-limits.ts'
import { cutText } from '../../../../shared/text.ts'
import { trimReferences } from '../../../../shared/trim-references.ts'
import {
  MAX_REPLY_SNIPPET_CHARS,
  MAX_REPLY_SUBJECT_CHARS,
  type ReplyContent,
  type ReplyDraft
} from '../../../store/reply-draft.ts'
import { type Fields, fieldsOf, textsIn, textUpTo, timestamp } from '../../stored-values.ts'

/** The item that holds the settings. No draft has so short a key. */
export const REPLY_SETTINGS_SYNC_KEY = 'settings'

const MAX_REPLY_RECIPIENTS = 20
const MAX_ADDRESS_CHARS = 320
const MAX_NAME_CHARS = 200

/** A draft as an item of the account sync. */
export function encodeReplyDraft(draft: ReplyDraft): Fields {
  // The key travels beside the data, and the other three describe this device's copy alone.
  const { id: _id, version: _version, edits: _edits, pulled: _pulled, ...content } = draft
  const { messageId, createdAt, updatedAt, ...sameNames } = content
  return { ...sameNames, message_id: messageId, created_at: createdAt, updated_at: updatedAt }
}

/** Nothing for data that couldn't be sent as a reply. */
export function decodeReplyDraft(data: unknown): ReplyContent | undefined {
  const item = fieldsOf(data)
  const account = emailKey(textUpTo(item.account, MAX_ADDRESS_CHARS))
  const messageId = textUpTo(item.message_id, MAX_MESSAGE_ID_CHARS).trim()
  const from = readAddress(item.from)
  const to = readAddresses(item.to)
  const text = textUpTo(item.text, MAX_REPLY_DRAFT_CHARS)
  // One missing part refuses the whole draft. A `to` of [{ email: 'ann' }] ends up empty, because
  // 'ann' has no @.
  if (!account.includes('@') || messageId === '' || !from || to.length === 0 || text.trim() === '') return undefined
  // Without created_at this is 0, and `date` and `updatedAt` fall back to it in turn.
  const createdAt = timestamp(item.created_at) ?? 0
  return {
    account,
    messageId,
    references: trimReferences([...textsIn(item.references).filter((id) => id !== messageId), messageId]),
    from,
    to,
    cc: readAddresses(item.cc),
    subject: textUpTo(item.subject, MAX_REPLY_SUBJECT_CHARS),
    date: timestamp(item.date) ?? createdAt,
    snippet: textUpTo(item.snippet, MAX_REPLY_SNIPPET_CHARS),
    need: item.need === 'optional' ? 'optional' : 'needed',
    reason: textUpTo(item.reason, MAX_REPLY_REASON_CHARS),
    text,
    createdAt,
    updatedAt: timestamp(item.updated_at) ?? createdAt
  }
}

function readAddress(value: unknown): MailAddress | undefined {
  const fields = fieldsOf(value)
  const email = typeof fields.email === 'string' ? cutText(fields.email.trim(), MAX_ADDRESS_CHARS) : ''
  const name = textUpTo(fields.name, MAX_NAME_CHARS).trim()
  return email.includes('@') ? { ...(name !== '' && { name }), email } : undefined
}

function readAddresses(value: unknown): readonly MailAddress[] {
  // Unusable entries drop out before the cut, so they take up none of the 20 places.
  return Array.isArray(value) ? value.flatMap((entry) => readAddress(entry) ?? []).slice(0, MAX_REPLY_RECIPIENTS) : []
}
