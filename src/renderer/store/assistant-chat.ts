import type { MailAddress } from '../../shared/email-address.ts'
import type { SummaryLink } from '../../shared/insight.ts'
import type { ToolCall } from '../../shared/tool-call.ts'

/** What a chat remembers of a mail it has mentioned. */
export interface MailRef {
  readonly mailId: string
  readonly subject: string
  readonly from: MailAddress
  readonly date: number
}

/** A mail as it was when the user attached it to a question. */
export interface ChatMail extends MailRef {
  readonly accountId?: string
  readonly to: readonly MailAddress[]
  readonly text: string
  readonly summary?: readonly string[]
  readonly links: readonly SummaryLink[]
}

export interface AttachedChatMail extends ChatMail {
  readonly ref: string
}

export type ChatTurn = { readonly id: string; readonly at: number } & (
  | { readonly role: 'user'; readonly text: string; readonly attachments: readonly AttachedChatMail[] }
  | { readonly role: 'assistant'; readonly text: string; readonly toolCall?: ToolCall; readonly stopped?: true }
  | {
      readonly role: 'tool'
      readonly name: string
      readonly result: string
      readonly label: string
      readonly refs: readonly string[]
      /** How many mails a search has found; the references are those of the best. */
      readonly total?: number
    }
)

export interface AssistantChat {
  readonly id: string
  readonly title: string
  readonly createdAt: number
  readonly updatedAt: number
  readonly turns: readonly ChatTurn[]
  /** Every mail the chat has mentioned, by the name it has there: "m1", "m2" … */
  readonly mails: Readonly<Record<string, MailRef>>
}

/** Whether the chat shows anything of this account's mail. */
export function mentionsAccount({ mails, turns }: AssistantChat, accountId: string): boolean {
  return (
    Object.values(mails).some(({ mailId }) => mailId.startsWith(`${accountId}:`)) ||
    turns.some((turn) => turn.role === 'user' && turn.attachments.some((mail) => mail.accountId === accountId))
  )
}
