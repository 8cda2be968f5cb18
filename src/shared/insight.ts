import type { MailCategory } from './categorize.ts'

/** In the order in which they are offered and handed out. */
export const LABEL_COLORS = ['green', 'orange', 'teal', 'purple', 'blue', 'pink', 'red'] as const
export type LabelColor = (typeof LABEL_COLORS)[number]

export interface SmartLabel {
  readonly id: string
  readonly name: string
  readonly description: string
  readonly color: LabelColor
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
