import { MAX_GMAIL_BATCH } from '../../shared/gmail-labels.ts'
import type { PelliwickDB } from '../store/database.ts'
import type { MessageRow } from '../store/message-row.ts'
import { slicesOf } from '../store/slices.ts'

/** The most UIDs that one request names. */
const UIDS_PER_REQUEST = 500

/** Messages of one folder that one request can name. */
export interface ServerBatch {
  readonly accountId: string
  readonly folder: string
  /** Under which their UIDs were read; 0 on the Gmail API. */
  readonly uidValidity: number
  readonly mails: readonly MessageRow[]
}

/** Gmail has one message where we have a row for each of its labels. */
export function serverIdentity({ id, accountId, gmailMessageId }: MessageRow): string {
  return gmailMessageId === undefined ? id : `${accountId}\0gmail\0${gmailMessageId}`
}

/** One row for each message on a server, the last given. */
export function uniqueServerMessages(rows: readonly MessageRow[]): MessageRow[] {
  return [...new Map(rows.map((row) => [serverIdentity(row), row])).values()]
}

/** These rows as they are cached now, with all other rows of the same Gmail messages. */
export async function cachedProjections({ messages }: PelliwickDB, rows: readonly MessageRow[]): Promise<MessageRow[]> {
  const cached: (MessageRow | undefined)[] = []
  for (const slice of slicesOf(rows)) cached.push(...(await messages.bulkGet(slice.map(({ id }) => id))))
  const onGmail = rows.flatMap(({ accountId, gmailMessageId }) =>
    gmailMessageId === undefined ? [] : [[accountId, gmailMessageId]]
  )
  const copies = onGmail.length === 0 ? [] : await messages.where('[accountId+gmailMessageId]').anyOf(onGmail).toArray()
  const all = [...cached.filter((row) => row !== undefined), ...copies]
  return [...new Map(all.map((row) => [row.id, row])).values()]
}

/** Cuts messages into what can travel together: one folder, numbered the same, not too many. */
export function serverBatches(rows: readonly MessageRow[]): ServerBatch[] {
  const groups = Map.groupBy(uniqueServerMessages(rows), ({ accountId, folder, uidValidity, gmailMessageId }) =>
    [accountId, folder, uidValidity, gmailMessageId === undefined].join('\0')
  )
  return [...groups.values()].flatMap((group) =>
    slicesOf(group, group[0]?.gmailMessageId === undefined ? UIDS_PER_REQUEST : MAX_GMAIL_BATCH).flatMap((mails) => {
      const [first] = mails
      return first ? [{ accountId: first.accountId, folder: first.folder, uidValidity: first.uidValidity, mails }] : []
    })
  )
}

/** The batch's Gmail ids; none when its messages are named by UIDs. */
export function gmailIdsOf({ mails }: ServerBatch): string[] {
  return mails.flatMap(({ gmailMessageId }) => (gmailMessageId === undefined ? [] : [gmailMessageId]))
}
