import type { MailFlags } from '../../shared/mail-message.ts'
import type { PelliwickDB } from './database.ts'
import type { MessageRow } from './message-row.ts'
import { slicesOf } from './slices.ts'

type OptionalField = {
  [Field in keyof MessageRow]-?: Partial<Pick<MessageRow, Field>> extends Pick<MessageRow, Field> ? Field : never
}[keyof MessageRow]

/** The fields to set. An optional one given as undefined is taken away. */
export type RowPatch = Partial<Omit<MessageRow, OptionalField>> & {
  readonly [Field in OptionalField]?: MessageRow[Field] | undefined
}

export interface MessagePatch {
  readonly id: string
  readonly patch: RowPatch
}

export interface RevertiblePatch extends MessagePatch {
  /** The row before the patch, as `patchMessages` answered it. */
  readonly previous: MessageRow | undefined
}

/** Answers the rows as they were, one for each patch; ids without a row are skipped. */
export async function patchMessages(
  database: PelliwickDB,
  patches: readonly MessagePatch[]
): Promise<(MessageRow | undefined)[]> {
  if (patches.length === 0) return []
  return database.transaction('rw', database.messages, async () => {
    const previous: (MessageRow | undefined)[] = []
    for (const slice of slicesOf(patches)) {
      const rows = await database.messages.bulkGet(slice.map(({ id }) => id))
      await database.messages.bulkPut(
        slice.flatMap(({ patch }, index) => {
          const row = rows[index]
          return row ? [patched(row, patch)] : []
        })
      )
      previous.push(...rows)
    }
    return previous
  })
}

export async function patchMessage(
  database: PelliwickDB,
  id: string,
  patch: RowPatch
): Promise<MessageRow | undefined> {
  const [previous] = await patchMessages(database, [{ id, patch }])
  return previous
}

/** Takes back the patched fields and nothing else: what changed meanwhile beside them stays. */
export async function revertPatches(database: PelliwickDB, patches: readonly RevertiblePatch[]): Promise<void> {
  await patchMessages(
    database,
    patches.flatMap(({ id, patch, previous }) => (previous ? [{ id, patch: fieldsOf(previous, patch) }] : []))
  )
}

export async function revertPatch(
  database: PelliwickDB,
  id: string,
  patch: RowPatch,
  previous: MessageRow | undefined
): Promise<void> {
  await revertPatches(database, [{ id, patch, previous }])
}

export function sameFlags(one: MailFlags, other: MailFlags): boolean {
  return one.seen === other.seen && one.flagged === other.flagged && one.answered === other.answered
}

function patched(row: MessageRow, patch: RowPatch): MessageRow {
  const fields = Object.entries({ ...row, ...patch })
  return Object.fromEntries(fields.filter(([, value]) => value !== undefined)) as unknown as MessageRow
}

/** The row's values of the fields that the patch names. */
function fieldsOf(row: MessageRow, patch: RowPatch): RowPatch {
  const values: ReadonlyMap<string, unknown> = new Map(Object.entries(row))
  return Object.fromEntries(Object.keys(patch).map((field) => [field, values.get(field)]))
}
