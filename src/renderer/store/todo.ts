import type { TodoPriority } from '../../shared/insight.ts'

export interface Todo {
  readonly id: string
  readonly title: string
  readonly mailId?: string
  readonly accountId?: string
  /** Local midnight means the whole day. */
  readonly dueAt?: number
  readonly priority: TodoPriority
  readonly done: boolean
  /** The program thinks it is done; the user decides. */
  readonly suggestedDone: boolean
  readonly createdAt: number
  readonly updatedAt: number
  readonly source: 'ai' | 'user'
  /** What the user made of a suggestion. Their own to-dos have none. */
  readonly status?: 'suggested' | 'accepted' | 'ignored'
  readonly mailReceivedAt?: number
}

/** Only these show in lists and counts. */
export function isActiveTodo({ status }: Pick<Todo, 'status'>): boolean {
  return status === undefined || status === 'accepted'
}
