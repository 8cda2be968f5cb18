import { type DayGroup, dayGroup } from '../kit/formats.ts'
import type { ListRow } from '../mailbox/conversations.ts'
import type { InboxActivity } from '../mailbox/inbox-activity.ts'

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

interface PlacedSection extends ListSection {
  /** Where its heading stands among the lines. */
  readonly start: number
}

/** The lines of a list, made when they are wanted: a list may have fifty thousand, of which thirty are drawn. */
export interface ListLines {
  readonly count: number
  readonly sections: readonly PlacedSection[]
  at(index: number): ListLine | undefined
  /** These two are asked for every line at once, so they make no line. */
  itemKey(index: number): string | number
  kindAt(index: number): ListLine['kind']
  /** -1 when there is no such line. */
  indexOf(key: string): number
}

export function listLines(
  messages: readonly ListRow[],
  activity: readonly InboxActivity[],
  now = Date.now()
): ListLines {
  const reminders = activity.length === 0 ? 0 : 1
  let count = reminders
  const sections = listSections(messages, now).map((section) => {
    const start = count
    count += section.items.length + 1
    return { ...section, start }
  })
  // Lines are mostly asked for one after the other.
  let near: PlacedSection | undefined
  const sectionAt = (index: number): PlacedSection | undefined => {
    if (!near || index < near.start || index > near.start + near.items.length) {
      near = sections.findLast(({ start }) => start <= index)
    }
    return near
  }
  return {
    count,
    sections,
    at(index) {
      if (index < reminders) return { kind: 'reminder', key: REMINDER_KEY, activity }
      const section = sectionAt(index)
      if (!section) return undefined
      const { group, items, start } = section
      if (index === start) return { kind: 'header', key: headerKey(group), group }
      const message = items[index - start - 1]
      return message && { kind: 'mail', key: message.id, group, message }
    },
    itemKey(index) {
      const section = sectionAt(index)
      if (!section) return REMINDER_KEY
      if (index === section.start) return headerKey(section.group)
      return section.items[index - section.start - 1]?.id ?? index
    },
    kindAt(index) {
      const section = sectionAt(index)
      if (!section) return 'reminder'
      return index === section.start ? 'header' : 'mail'
    },
    indexOf(key) {
      if (key === REMINDER_KEY) return reminders - 1
      for (const { group, items, start } of sections) {
        if (key === headerKey(group)) return start
        const position = items.findIndex(({ id }) => id === key)
        if (position !== -1) return start + 1 + position
      }
      return -1
    }
  }
}

/** Whether the same lines stand in the same order, whatever has changed in them. */
export function haveSameKeys(lines: ListLines, others: ListLines): boolean {
  return (
    lines.count === others.count &&
    lines.sections.length === others.sections.length &&
    lines.sections.every(({ group, start, items }, index) => {
      const other = others.sections[index]
      // Nearly all rows are the very same, which takes no look into them.
      return (
        other?.group === group &&
        other.start === start &&
        items.every((row, position) => row === other.items[position] || row.id === other.items[position]?.id)
      )
    })
  )
}

const REMINDER_KEY = 'inbox-reminder'

function headerKey(group: ListSection['group']): string {
  return `header:${group}`
}

const MAIL_HEIGHT: Readonly<Record<ListVariant, number>> = { card: 150, line: 50, row: 76 }

/** The height of a line until it has been drawn. */
export function estimateSize(kind: ListLine['kind'], variant: ListVariant): number {
  if (kind === 'header') return 40
  return kind === 'reminder' ? 52 : MAIL_HEIGHT[variant]
}
