import { type DaySection, groupByDay } from '../kit/formats.ts'
import type { ListRow } from '../sync/conversations.ts'
import type { InboxActivity } from '../sync/inbox-activity.ts'

export type ListVariant = 'row' | 'line' | 'card'

/** One line of the list, whatever it shows. */
export type ListLine =
  | { readonly kind: 'reminder'; readonly key: string; readonly activity: readonly InboxActivity[] }
  | { readonly kind: 'header'; readonly key: string; readonly group: string }
  | { readonly kind: 'mail'; readonly key: string; readonly group: string; readonly message: ListRow }

interface ListSection {
  readonly group: DaySection<ListRow>['group'] | 'Pinned'
  readonly items: readonly ListRow[]
}

export function listSections(messages: readonly ListRow[], now = Date.now()): readonly ListSection[] {
  const pinned = messages.filter(({ pinnedAt }) => pinnedAt !== undefined)
  const others = pinned.length === 0 ? messages : messages.filter(({ pinnedAt }) => pinnedAt === undefined)
  const days = groupByDay(others, ({ date }) => date, now)
  return pinned.length === 0 ? days : [{ group: 'Pinned', items: pinned }, ...days]
}

export function listItems(messages: readonly ListRow[], now = Date.now()): readonly ListLine[] {
  return listSections(messages, now).flatMap(({ group, items }): readonly ListLine[] => [
    { kind: 'header', key: `header:${group}`, group },
    ...items.map((message) => ({ kind: 'mail', key: message.id, group, message }) as const)
  ])
}

const MAIL_HEIGHT: Readonly<Record<ListVariant, number>> = { card: 150, line: 50, row: 76 }

/** The height of a line until it has been drawn. */
export function estimateSize(line: ListLine | undefined, variant: ListVariant): number {
  if (line?.kind === 'header') return 40
  return line?.kind === 'reminder' ? 52 : MAIL_HEIGHT[variant]
}
