import type { MailCategory } from '../shared/categorize.ts'
import type { MailAddress } from '../shared/email-address.ts'
import type { CalendarInvite } from '../shared/mail-message.ts'
import type { AiKeyProvider, OwnKeyInput } from '../shared/own-key.ts'
import type { ToolCall } from '../shared/tool-call.ts'

export type { AiKeyProvider, OwnKeyInput }

export const AI_PAID_PLANS = ['pro', 'ultra'] as const
export const AI_PLANS = ['free', 'member', ...AI_PAID_PLANS] as const
export type AiPlan = (typeof AI_PLANS)[number]
export type AiPaidPlan = (typeof AI_PAID_PLANS)[number]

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
export type SummaryLanguage = 'auto' | TargetLanguage

export interface AiQuota {
  readonly limit: number
  readonly used: number
  readonly resetsAt: number
  readonly allowance: number
  readonly credits: number
}

/** The saved API key as the page may see it. */
export interface OwnKeyInfo {
  readonly provider: AiKeyProvider
  readonly baseUrl: string
  readonly model: string
  readonly keyHint: string
}

export type AiAccount =
  | { readonly signedIn: false; readonly ownKey?: OwnKeyInfo }
  | {
      readonly signedIn: true
      readonly email: string
      readonly plan: AiPlan
      /** Null when the service could not be asked. */
      readonly quota: AiQuota | null
      readonly hasPassword?: boolean
      readonly google?: boolean
      readonly ownKey?: OwnKeyInfo
    }

export type SignedInAccount = Extract<AiAccount, { signedIn: true }>

export interface Credentials {
  readonly email: string
  readonly password: string
}

export interface CodeAndPassword extends Credentials {
  readonly code: string
}

export type SignInResult =
  | { readonly status: 'signed-in'; readonly account: AiAccount }
  | { readonly status: 'code-sent' | 'code-needed'; readonly email: string; readonly resendAfterSeconds: number }
  | { readonly status: 'link-required' | 'account-exists'; readonly email: string }

export interface MailboxOption {
  readonly accountId: string
  readonly email: string
  readonly via: 'google' | 'code'
}

export interface Price {
  /** In the currency's minor unit. */
  readonly amount: number
  readonly currency: string
}

export interface PlanPrices {
  readonly pro: Price
  readonly ultra: Price
}

export interface CreditPack extends Price {
  readonly id: string
  readonly tokens: number
}

export interface PromoTerms {
  readonly percentOff: number
  readonly duration: 'once' | 'repeating' | 'forever'
  readonly durationInMonths: number | null
  readonly appliesTo: { readonly memberships: boolean; readonly credits: boolean }
  readonly code: string
}

export interface Promo extends PromoTerms {
  readonly kind: 'campaign' | 'referral'
  readonly prices: PlanPrices | null
  readonly packs: readonly CreditPack[] | null
}

export interface Subscription {
  readonly plan: AiPaidPlan | null
  readonly status: string
  readonly cancelAtPeriodEnd: boolean
  readonly periodEnd: number | null
  readonly entitled: boolean
  readonly discount: {
    readonly code: string | null
    readonly percentOff: number
    readonly endsAt: number | null
  } | null
}

export type Billing =
  | { readonly available: false }
  | {
      readonly available: true
      readonly prices: PlanPrices
      readonly subscription: Subscription | null
      readonly canManage: boolean
      readonly credits: { readonly balance: number; readonly packs: readonly CreditPack[] } | null
      readonly referral: (PromoTerms & { readonly uses: number }) | null
    }

export type LabelColor = 'green' | 'orange' | 'teal' | 'purple' | 'blue' | 'pink' | 'red'

export interface SmartLabel {
  readonly id: string
  readonly name: string
  readonly description: string
  readonly color: LabelColor
}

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

export interface SummaryLink {
  readonly label: string
  readonly url: string
}

/** What is known about a mail beyond the mail itself; kept by the page, one for each mail. */
export interface Insight {
  readonly mailId: string
  readonly summary: readonly string[]
  readonly links: readonly SummaryLink[]
  readonly language: string
  readonly isSpam: boolean
  readonly category: MailCategory
  readonly labels: readonly string[]
  readonly generatedAt: number
  /** "claude" for every AI digest, whatever model made it; "heuristic" for the offline one. */
  readonly source: 'claude' | 'heuristic'
}

export type TodoPriority = 'high' | 'medium' | 'low'

export interface SuggestedTodo {
  readonly title: string
  readonly priority: TodoPriority
  readonly dueAt: number | null
}

export interface DigestResult {
  readonly insight: Insight
  readonly todos: readonly SuggestedTodo[]
}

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
  readonly assignments: readonly { readonly mailId: string; readonly labels: readonly string[] }[]
}

export interface TextAnswer {
  readonly text: string
}

export interface TranslateRequest {
  readonly text: string
  readonly language: TargetLanguage
}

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
  readonly tone: 'auto' | 'friendly' | 'professional' | 'formal' | 'casual'
  readonly length: 'short' | 'medium' | 'detailed'
  readonly language: SummaryLanguage
  readonly optional: boolean
  readonly instructions: string
  readonly reasonLanguage: SummaryLanguage
  readonly now: number
  readonly userName: string
  readonly userEmail: string
  readonly userRequested?: boolean
  readonly force?: boolean
}

export type ReplyDraftResult =
  | { readonly need: 'needed' | 'optional' | 'none'; readonly reason: string; readonly draft: string }
  | { readonly failed: string }

export interface DraftRequest {
  readonly requestId: string
  readonly mode: 'reply' | 'forward' | 'new' | 'rewrite'
  readonly instruction: string
  readonly style: 'friendly' | 'professional' | 'concise' | 'formal' | 'casual'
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

export type { ToolCall }

export interface AssistantMail {
  readonly ref: string
  readonly subject: string
  readonly from: MailAddress
  readonly to: readonly MailAddress[]
  readonly date: number
  readonly text: string
  readonly summary?: readonly string[]
}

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

export type AssistantEvent =
  | { readonly requestId: string; readonly type: 'delta' | 'done'; readonly text: string }
  | { readonly requestId: string; readonly type: 'tool-call'; readonly text: string; readonly call: ToolCall }
  | { readonly requestId: string; readonly type: 'error'; readonly message: string }

export interface AiRequests {
  'ai:get-account': () => AiAccount
  'ai:sign-in': (credentials: Credentials) => AiAccount
  'ai:sign-up': (credentials: Credentials) => SignInResult
  'ai:confirm-sign-up': (input: CodeAndPassword) => AiAccount
  'ai:request-password-reset': (email: string) => { readonly email: string; readonly resendAfterSeconds: number }
  'ai:reset-password': (input: CodeAndPassword) => AiAccount
  'ai:change-password': (input: { readonly currentPassword: string; readonly newPassword: string }) => void
  'ai:google-options': () => { readonly available: boolean; readonly mailbox: string | null }
  'ai:google-sign-in': (input: { readonly browser?: boolean }) => SignInResult
  'ai:google-link': (password: string) => AiAccount
  'ai:google-cancel': () => void
  'ai:set-password-with-google': (newPassword: string) => void
  'ai:mailbox-options': () => { readonly available: boolean; readonly mailboxes: readonly MailboxOption[] }
  'ai:mailbox-sign-in': (accountId: string) => SignInResult
  'ai:mailbox-confirm': (code: string) => AiAccount
  'ai:mailbox-cancel': () => void
  'ai:sign-out': () => AiAccount
  'ai:set-own-key': (input: OwnKeyInput) => AiAccount
  'ai:remove-own-key': () => AiAccount
  'ai:get-billing': () => Billing
  'ai:check-promo': (code: string) => Promo
  'ai:subscribe': (plan: AiPaidPlan, code?: string) => void
  'ai:buy-credits': (pack: string, code?: string) => void
  'ai:manage-subscription': (plan?: AiPaidPlan) => void
  'ai:digest': (request: DigestRequest) => DigestResult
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

export interface AiPushes {
  'ai:account-event': AiAccount
  'ai:draft-event': DraftEvent
  'ai:assistant-event': AssistantEvent
}
