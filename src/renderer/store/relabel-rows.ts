import type { PelliwickDB } from './database.ts'
import { labelsOf, withLabelChange } from './gmail-row-labels.ts'
import type { MessageRow } from './message-row.ts'

/** A row of a Gmail message that stays in its folder while a move gives it other labels. */
export interface Relabelled {
  readonly before: MessageRow
  readonly after: MessageRow
}

/** Shows the new labels before Gmail has heard of them: the archive goes by them. */
export async function relabelRows({ messages }: PelliwickDB, rows: readonly Relabelled[]): Promise<void> {
  await messages.bulkPut(rows.map(({ after }) => after))
}

/** Takes back those labels and nothing else: what changed meanwhile beside them stays. */
export async function revertLabels(database: PelliwickDB, rows: readonly Relabelled[]): Promise<void> {
  if (rows.length === 0) return
  await database.transaction('rw', database.messages, async () => {
    const cached = await database.messages.bulkGet(rows.map(({ before }) => before.id))
    await database.messages.bulkPut(
      rows.flatMap(({ before, after }, index) => {
        const row = cached[index]
        return row
          ? [withLabelChange(row, { addLabelIds: onlyOn(before, after), removeLabelIds: onlyOn(after, before) })]
          : []
      })
    )
  })
}

function onlyOn(row: MessageRow, other: MessageRow): string[] {
  return labelsOf(row).filter((label) => !labelsOf(other).includes(label))
}
