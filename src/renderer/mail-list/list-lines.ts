import { type DayGroup, dayGroup } from '../kit/formats.ts'
import type { ListRow } from '../sync/conversations.ts'
import type { InboxActivity } from '../sync/inbox-activity.ts'

export type ListVariant = 'row' | 'line' | 'card'

/** One line of the list, whatever it shows. */
export type ListLine =
  | { readonly kind: 'reminder'; readonly key: string; readonly activity: readonly InboxActivity[] }
  | { readonly kind: 'header'; readonly key: string; readonly group: string }
  | { readonly kind: 'mail'; readonly key: string; readonly group: string; readonly message: ListRow }

interface ListSection {
  readonly group: DayGroup | 'Pinned'
  readonly items: readonly ListRow[]
}

/** The rows come in the order of lists, so that each section is a piece of them. */
function listSections(messages: readonly ListRow[], now = Date.now()): readonly ListSection[] {
  const firstUnpinned = firstIndex(messages, 0, ({ pinnedAt }) => pinnedAt === undefined)
  const sections: ListSection[] = []
  if (firstUnpinned > 0) sections.push({ group: 'Pinned', items: messages.slice(0, firstUnpinned) })
  for (let start = firstUnpinned; start < messages.length; ) {
    const group = dayGroup(messages[start]?.date ?? 0, now)
    const end = firstIndex(messages, start, ({ date }) => dayGroup(date, now) !== group)
    sections.push({ group, items: messages.slice(start, end) })
    start = end
  }
  return sections
}

/** The first row from `start` on that passes, where all after it pass, too. */
function firstIndex(messages: readonly ListRow[], start: number, passes: (row: ListRow) => boolean): number {
  let low = start
  let high = messages.length
  while (low < high) {
    const middle = (low + high) >>> 1
    const row = messages[middle]
    if (row && !passes(row)) low = middle + 1
    else high = middle
  }
  return low
}

/** The lines of a list, made when they are wanted: a list may have fifty thousand, of which thirty are drawn. */
export interface ListLines {
  readonly count: number
  at(index: number): ListLine | undefined
  /** -1 when there is no such line. */
  indexOf(key: string): number
}

export function listLines(
  messages: readonly ListRow[],
  activity: readonly InboxActivity[],
  now = Date.now()
): ListLines {
  const reminders = activity.length === 0 ? 0 : 1
  let start = reminders
  const sections = listSections(messages, now).map((section) => {
    const placed = { ...section, start }
    start += section.items.length + 1
    return placed
  })
  return {
    count: start,
    at(index) {
      if (index < reminders) return { kind: 'reminder', key: REMINDER_KEY, activity }
      const section = sections.findLast((each) => each.start <= index)
      if (!section) return undefined
      const { group, items } = section
      if (index === section.start) return { kind: 'header', key: headerKey(group), group }
      const message = items[index - section.start - 1]
      return message && { kind: 'mail', key: message.id, group, message }
    },
    indexOf(key) {
      if (key === REMINDER_KEY) return reminders - 1
      for (const { group, items, start: first } of sections) {
        if (key === headerKey(group)) return first
        const position = items.findIndex(({ id }) => id === key)
        if (position !== -1) return first + 1 + position
      }
      return -1
    }
  }
}

const REMINDER_KEY = 'inbox-reminder'

function headerKey(group: ListSection['group']): string {
  return `header:${group}`
}

const MAIL_HEIGHT: Readonly<Record<ListVariant, number>> = { card: 150, line: 50, row: 76 }

/** The height of a line until it has been drawn. */
export function estimateSize(line: ListLine | undefined, variant: ListVariant): number {
  if (line?.kind === 'header') return 40
  return line?.kind === 'reminder' ? 52 : MAIL_HEIGHT[variant]
}
