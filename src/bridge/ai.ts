/*
 * Describes the work that the AI does on mail: digests, labels, translation, editing, replies,
 * drafts and the assistant. Short jobs are plain requests whose return type is the answer. Drafts
 * and the assistant are started by a request that answers nothing, and their text arrives as
 * pushed events until the run ends or is cancelled. What ties the start, the events and the
 * cancelling together is the requestId, which the caller brings along.
 */
import type { MailAddress } from '../shared/email-address.ts'
import type { Insight, SmartLabel, SuggestedTodo } from '../shared/insight.ts'
import type { CalendarInvite } from '../shared/mail-message.ts'
import type { REPLY_LENGTHS, REPLY_TONES } from '../shared/reply-options.ts'
import type { ToolCall } from '../shared/tool-call.ts'

/**
 * The list serves at run time and also makes the type below, so a language added here is accepted
 * wherever a TargetLanguage is.
 */
export const TARGET_LANGUAGES = [
  'English',
  'Simplified Chinese',
  'Traditional Chinese',
  'Japanese',
  'Korean',
  'French',
  'German',
  'Spanish'
] as const
export type TargetLanguage = (typeof TARGET_LANGUAGES)[number]
/**
 * 'auto' is accepted for digests, label discovery, replies and drafts. Translating, explaining and
 * the assistant need a language by name.
 */
export type SummaryLanguage = 'auto' | TargetLanguage

export const WRITING_STYLES = ['friendly', 'professional', 'concise', 'formal', 'casual'] as const
export type WritingStyle = (typeof WRITING_STYLES)[number]

/**
 * html and text are both optional, so a mail with neither still fits and has to be handled. The
 * time is sent along as now rather than left to the receiver's clock.
 */
export interface DigestRequest {
  readonly mail: {
    readonly id: string
    readonly subject: string
    readonly from: MailAddress
    readonly to: readonly MailAddress[]
    readonly date: number
    readonly html?: string
    readonly text?: string
    readonly hasListUnsubscribe: boolean
    readonly calendar?: CalendarInvite
  }
  readonly labels: readonly SmartLabel[]
  readonly language: SummaryLanguage
  readonly now: number
  readonly userName: string
  readonly userEmail: string
  readonly userRequested?: boolean
}

export interface DigestResult {
  readonly insight: Insight
  readonly todos: readonly SuggestedTodo[]
}

/**
 * The three have no common tag. Look for 'failed' in the answer, then for 'waitUntil'; what
 * remains is a DigestResult.
 */
export type DigestAnswer =
  | DigestResult
  /** No use in asking about this mail again soon. */
  | { readonly failed: string }
  /** The AI gets too many requests. What the user asks for may go out before then. */
  | { readonly waitUntil: number }

export interface DiscoverLabelsRequest {
  readonly mails: readonly {
    readonly id: string
    readonly subject: string
    readonly from: MailAddress
    readonly text: string
  }[]
  readonly language: SummaryLanguage
}

export interface DiscoverLabelsResult {
  readonly labels: readonly SmartLabel[]
  /**
   * mailId refers to the id of a mail in the request. The labels are given here as plain strings,
   * not as whole SmartLabel objects.
   */
  readonly assignments: readonly { readonly mailId: string; readonly labels: readonly string[] }[]
}

export interface TextAnswer {
  readonly text: string
}

export interface TranslateRequest {
  readonly text: string
  readonly language: TargetLanguage
}

/**
 * Only 'custom' has an instruction, and there it is required; the other actions say by their name
 * what to do.
 */
export type EditTextRequest =
  | { readonly action: 'polish' | 'grammar' | 'shorter'; readonly text: string }
  | { readonly action: 'custom'; readonly text: string; readonly instruction: string }

export interface ExplainRequest {
  readonly text: string
  readonly context?: string
  readonly language: TargetLanguage
}

export interface ReplyDraftRequest {
  readonly mail: {
    readonly subject: string
    readonly from: MailAddress
    readonly to: readonly MailAddress[]
    readonly cc: readonly MailAddress[]
    readonly date: number
    readonly html?: string
    readonly text?: string
  }
  readonly tone: (typeof REPLY_TONES)[number]
  readonly length: (typeof REPLY_LENGTHS)[number]
  readonly language: SummaryLanguage
  readonly optional: boolean
  readonly instructions: string
  /**
   * Kept apart from language because the result holds two texts, the reason and the draft, which
   * may be wanted in different languages.
   */
  readonly reasonLanguage: SummaryLanguage
  readonly now: number
  readonly userName: string
  readonly userEmail: string
  readonly userRequested?: boolean
  readonly force?: boolean
}

/**
 * Even with the need 'none' there is a draft field, so go by need and not by whether the field
 * exists. A failure has no need at all, so look for 'failed' first.
 */
export type ReplyDraftResult =
  | { readonly need: 'needed' | 'optional' | 'none'; readonly reason: string; readonly draft: string }
  | { readonly failed: string; readonly tooSlow?: boolean }

/**
 * The caller has to choose the requestId before it starts, since 'ai:start-draft' returns nothing.
 * The same id is what 'ai:cancel-draft' takes.
 */
export interface DraftRequest {
  readonly requestId: string
  readonly mode: 'reply' | 'forward' | 'new' | 'rewrite'
  readonly instruction: string
  readonly style: WritingStyle
  readonly language: SummaryLanguage
  readonly original?: {
    readonly subject: string
    readonly from: MailAddress
    readonly date: number
    readonly text: string
  }
  readonly currentDraft?: string
  readonly userName: string
}

/** A run sends its deltas, then exactly one "done" or "error". */
export type DraftEvent =
  | { readonly requestId: string; readonly type: 'delta' | 'done'; readonly text: string }
  | { readonly requestId: string; readonly type: 'error'; readonly message: string }

export interface AssistantMail {
  readonly ref: string
  readonly subject: string
  readonly from: MailAddress
  readonly to: readonly MailAddress[]
  readonly date: number
  readonly text: string
  readonly summary?: readonly string[]
}

/**
 * A tool's turn carries the tool's name and result but no id of the call, so the order of the
 * turns has to show which toolCall it belongs to.
 */
export type AssistantRequestTurn =
  | { readonly role: 'user'; readonly text: string; readonly mails: readonly AssistantMail[] }
  | { readonly role: 'assistant'; readonly text: string; readonly toolCall?: ToolCall }
  | { readonly role: 'tool'; readonly name: string; readonly result: string }

export interface AssistantRequest {
  readonly requestId: string
  readonly turns: readonly AssistantRequestTurn[]
  readonly language: TargetLanguage
  readonly now: number
  readonly userName: string
  readonly userEmail: string
  readonly allowTools: boolean
}

/**
 * Like a draft's events, with the tool call added. No channel takes a tool's result: it goes back
 * as a 'tool' turn in a further AssistantRequest.
 */
export type AssistantEvent =
  | { readonly requestId: string; readonly type: 'delta' | 'done'; readonly text: string }
  | { readonly requestId: string; readonly type: 'tool-call'; readonly text: string; readonly call: ToolCall }
  | { readonly requestId: string; readonly type: 'error'; readonly message: string }

export interface AiRequests {
  'ai:digest': (request: DigestRequest) => DigestAnswer
  'ai:discover-labels': (request: DiscoverLabelsRequest) => DiscoverLabelsResult
  'ai:translate': (request: TranslateRequest) => TextAnswer
  'ai:edit-text': (request: EditTextRequest) => TextAnswer
  'ai:explain': (request: ExplainRequest) => TextAnswer
  'ai:draft-reply': (request: ReplyDraftRequest) => ReplyDraftResult
  'ai:start-draft': (request: DraftRequest) => void
  'ai:cancel-draft': (requestId: string) => void
  'ai:start-assistant': (request: AssistantRequest) => void
  'ai:cancel-assistant': (requestId: string) => void
}

/**
 * Runs of a kind share one channel, so a listener must compare the requestId or it will mix the
 * text of two runs.
 */
export interface AiPushes {
  'ai:draft-event': DraftEvent
  'ai:assistant-event': AssistantEvent
}
