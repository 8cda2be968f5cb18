import { type DayGroup, dayGroup } from '../kit/formats.ts'
import type { ListRow } from '../mailbox/conversations.ts'
import type { InboxActivity } from '../mailbox/inbox-activity.ts'
import { idsOf } from '../mailbox/mail-list-model.ts'

export type ListVariant = 'row' | 'line' | 'card'

/** One line of the list, whatever it shows. */
export type ListLine =
  | { readonly kind: 'reminder'; readonly key: string; readonly activity: readonly InboxActivity[] }
  | { readonly kind: 'header'; readonly key: string; readonly group: string }
  | { readonly kind: 'mail'; readonly key: string; readonly group: string; readonly message: ListRow }

interface ListSection {
  readonly group: DayGroup | 'Pinned'
  /** Where its rows begin among all. */
  readonly firstRow: number
  readonly length: number
}

/** The rows come in the order of lists, so that each section is a piece of them. */
function listSections(messages: readonly ListRow[], now = Date.now()): readonly ListSection[] {
  const firstUnpinned = firstIndex(messages, 0, ({ pinnedAt }) => pinnedAt === undefined)
  const sections: ListSection[] = []
  if (firstUnpinned > 0) sections.push({ group: 'Pinned', firstRow: 0, length: firstUnpinned })
  for (let start = firstUnpinned; start < messages.length; ) {
    const group = dayGroup(messages[start]?.date ?? 0, now)
    const end = firstIndex(messages, start, ({ date }) => dayGroup(date, now) !== group)
    sections.push({ group, firstRow: start, length: end - start })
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
  readonly ids: readonly string[]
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
    count += section.length + 1
    return { ...section, start }
  })
  const ids = idsOf(messages)
  // Lines are mostly asked for one after the other.
  let near: PlacedSection | undefined
  const sectionAt = (index: number): PlacedSection | undefined => {
    if (!near || index < near.start || index > near.start + near.length) {
      near = sections.findLast(({ start }) => start <= index)
    }
    return near
  }
  return {
    count,
    sections,
    ids,
    at(index) {
      if (index < reminders) return { kind: 'reminder', key: REMINDER_KEY, activity }
      const section = sectionAt(index)
      if (!section || index >= count) return undefined
      const { group, firstRow, start } = section
      if (index === start) return { kind: 'header', key: headerKey(group), group }
      const message = messages[firstRow + index - start - 1]
      return message && { kind: 'mail', key: message.id, group, message }
    },
    itemKey(index) {
      const section = sectionAt(index)
      if (!section) return REMINDER_KEY
      if (index === section.start) return headerKey(section.group)
      return ids[section.firstRow + index - section.start - 1] ?? index
    },
    kindAt(index) {
      const section = sectionAt(index)
      if (!section) return 'reminder'
      return index === section.start ? 'header' : 'mail'
    },
    indexOf(key) {
      if (key === REMINDER_KEY) return reminders - 1
      const heading = sections.find(({ group }) => key === headerKey(group))
      if (heading) return heading.start
      const row = ids.indexOf(key)
      const section = sections.findLast(({ firstRow }) => firstRow <= row)
      return section ? section.start + 1 + row - section.firstRow : -1
    }
  }
}

/** Whether the same lines stand in the same order, whatever has changed in them. */
export function haveSameKeys(lines: ListLines, others: ListLines): boolean {
  return (
    lines.count === others.count &&
    lines.sections.length === others.sections.length &&
    lines.sections.every(
      ({ group, start }, index) => others.sections[index]?.group === group && others.sections[index].start === start
    ) &&
    (lines.ids === others.ids || lines.ids.every((id, row) => id === others.ids[row]))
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
