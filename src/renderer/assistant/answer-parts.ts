/*
 * Turns the raw text of an answer into an ordered list of text and draft parts. Tagged drafts are
 * cut out first; without tags, a finished text is searched for header lines with a letter below
 * them, and then tested for being a bare letter. Stored answers also get the mail that each draft
 * replies to, looked up only among mails known before that answer. A streaming text is split by
 * tags alone, since guesses made on half a text could flip as more arrives.
 */
import type { MailAccount } from '../../shared/mail-account.ts'
import { GREETING } from '../../shared/mail-words.ts'
import { partialTagLength } from '../../shared/text.ts'
import { displayName, firstName } from '../kit/people.ts'
import type { AssistantChat, MailRef } from '../store/assistant-chat.ts'
import { type ChatBefore, chatBefore, replyBySubject, replyTargetFor } from './answer-context.ts'
import {
  type AnswerDraft,
  draftText,
  hasText,
  leadingHeaders,
  letterText,
  linesOf,
  parseDraft,
  withoutFences
} from './answer-draft.ts'
import { CITATION } from './citations.ts'
import { plainWords } from './rich-text-blocks.ts'

export interface DraftPart {
  readonly kind: 'draft'
  readonly draft: AnswerDraft
  readonly replyTo?: MailRef
}

export type AnswerPart = { readonly kind: 'text'; readonly text: string } | DraftPart

const OPEN_TAG = '<draft>'
const CLOSE_TAG = '</draft>'
/** A draft reaches to its closing tag, or to the end while that hasn't come. */
const DRAFT = /<draft\s*>(.*?)(<\/draft\s*>|$)/gis

/**
 * A first line of exactly 80 characters still passes as a salutation.
 */
const MAX_SALUTATION_CHARS = 80

/** A stored answer as it is shown, each draft with the mail that it answers. `accounts` are the user's own. */
export function answerParts(
  chat: AssistantChat,
  turnId: string,
  accounts: readonly MailAccount[]
): readonly AnswerPart[] {
  const turn = chat.turns.find(({ id }) => id === turnId)
  if (turn?.role !== 'assistant' || !hasText(turn.text)) return []
  const before = chatBefore(chat, turnId)
  const parts = splitAnswer(turn.text)
  const bare = parts.every(({ kind }) => kind === 'text') && bareEmail(turn.text, replyTargetFor(before))
  const shown = bare ? [bare] : parts.map((part) => withReplyTarget(part, before))
  // Tags are the model's clear word that this is a draft, so only guessed drafts can turn back
  // into text. Using search keeps the shared global pattern's lastIndex untouched, which test
  // would move from call to call.
  const isMarked = turn.text.search(DRAFT) !== -1
  const isForUser = !isMarked && shown.some((part) => part.kind === 'draft' && greetsUser(part, accounts))
  return isForUser ? [{ kind: 'text', text: turn.text.trim() }] : shown
}

/** Text and drafts in their order. While the answer streams, a tag in the making doesn't show. */
export function splitAnswer(text: string, streaming = false): readonly AnswerPart[] {
  const settled = (rest: string, tag: string) =>
    streaming ? rest.slice(0, rest.length - partialTagLength(rest.toLowerCase(), tag)) : rest
  const parts: AnswerPart[] = []
  let position = 0
  // For a draft still being written, closed is the empty string, as the pattern then ended at the
  // end of the text. Only such content can end in half a closing tag.
  for (const { 0: block, 1: content = '', 2: closed, index } of text.matchAll(DRAFT)) {
    const draft = parseDraft(closed ? content : settled(content, CLOSE_TAG))
    parts.push(...textPart(linesOf(text.slice(position, index))), { kind: 'draft', draft })
    position = index + block.length
  }
  if (parts.length === 0 && !streaming) return unmarkedDraft(text) ?? [{ kind: 'text', text: text.trim() }]
  return [...parts, ...textPart(linesOf(settled(text.slice(position), OPEN_TAG)))]
}

/** For the clipboard. */
export function answerText(text: string): string {
  return splitAnswer(text)
    .map((part) => (part.kind === 'text' ? plainWords(part.text) : draftText(part.draft)))
    .join('\n\n')
}

function withReplyTarget(part: AnswerPart, before: ChatBefore): AnswerPart {
  if (part.kind === 'text') return part
  const { replyRef, subject } = part.draft
  // A ref that the model gave is final: if it isn't among the earlier mails, the draft gets no
  // target, and the subject isn't tried instead.
  const replyTo = replyRef === undefined ? replyBySubject(before, subject) : before.mails[replyRef]
  return replyTo ? { ...part, replyTo } : part
}

/** "Hi Robin," is how the assistant speaks to its user, unless the mail goes to another Robin. */
function greetsUser({ draft, replyTo }: DraftPart, accounts: readonly MailAccount[]): boolean {
  const greeted = wordsOf(/^[^,，:：!！\n]*/.exec(draft.body)?.[0] ?? '')
  const recipient = wordsOf(draft.to || (replyTo ? displayName(replyTo.from) : ''))
  const names = accounts.map(({ displayName: name, email }) => firstName({ name, email }).toLowerCase())
  // For a user called Robin, "Hi Robin, here is…" gives the words "hi" and "robin". With no
  // recipient the text is meant for the user; with "Robin Lee" in the To field it stays a draft.
  return names.some((name) => greeted.includes(name) && !recipient.includes(name))
}

function wordsOf(text: string): readonly string[] {
  return text.toLowerCase().split(/[^\p{L}\p{M}\p{N}'’-]+/u)
}

/** A draft without its tags: header lines with a subject, and a greeting after them. */
function unmarkedDraft(text: string): readonly AnswerPart[] | undefined {
  const lines = linesOf(text)
  // Headers count only at the very start or after a blank line. In "Here it is:", "", "Subject:
  // Lunch", "", "Hi Ann," the start is index 2, and the line before the gap becomes a text part. A
  // body with citations is taken for an answer to the user.
  const start = lines.findIndex((_line, index) => {
    if (hasText(lines[index - 1] ?? '')) return false
    const headers = leadingHeaders(lines.slice(index))
    if (!headers.some(({ field }) => field === 'subject')) return false
    const body = lines.slice(index + headers.length).join('\n')
    return GREETING.test(body.trim()) && !cites(body)
  })
  if (start === -1) return undefined
  return [...textPart(lines.slice(0, start)), { kind: 'draft', draft: parseDraft(lines.slice(start).join('\n')) }]
}

/** An answer that is nothing but the body of a mail. */
function bareEmail(text: string, replyTo: MailRef | undefined): DraftPart | undefined {
  const lines = linesOf(text.trim())
  const salutation = lines[0]?.trim() ?? ''
  const greets = salutation.length <= MAX_SALUTATION_CHARS && GREETING.test(salutation) && /[,，:：]$/.test(salutation)
  // A letter needs a blank line somewhere after its salutation. Citations rule it out only when no
  // mail is known to reply to; otherwise letterText strips them.
  if (!greets || lines.every(hasText) || (!replyTo && cites(text))) return undefined
  const draft = { to: '', cc: '', bcc: '', subject: '', body: letterText(text) }
  return { kind: 'draft', draft, ...(replyTo && { replyTo }) }
}

function textPart(lines: readonly string[]): readonly AnswerPart[] {
  // Code fences around a tagged draft end up in the text beside it; once they are dropped, nothing
  // is left and no empty part appears.
  const text = withoutFences(lines).join('\n').trim()
  return text === '' ? [] : [{ kind: 'text', text }]
}

function cites(text: string): boolean {
  return text.search(CITATION) !== -1
}
