/*
 * Compares the page's stored mail with the server's folder by UID and describes every deviation in
 * a line, so an empty result means that they agree. Messages are ticked off as the server's list
 * is gone through, which leaves those that only the page has.
 */
import { MAX_MESSAGE_BYTES } from '../../src/main/mail/limits.ts'
import type { ServerFolder } from './other-client.ts'
import type { StoredMail } from './page-store.ts'

/** How the page's copy of a folder differs from the server's, a line for each message. */
export function compareFolder(folder: string, server: ServerFolder, { rows, bodies }: StoredMail): string[] {
  const cached = new Map(rows.filter((row) => row.folder === folder).map((row) => [row.uid, row]))
  const withBody = new Set(bodies)
  const differences = server.messages.flatMap(({ uid, messageId, size, seen, flagged, answered }) => {
    const row = cached.get(uid)
    cached.delete(uid)
    // A message above the size limit may be absent from the page; if it is there, it is compared
    // like the others.
    if (!row) return size > MAX_MESSAGE_BYTES ? [] : [`${folder} ${uid} ${messageId} is missing in the page`]
    const theirs = JSON.stringify([server.uidValidity, messageId, { seen, flagged, answered }])
    const { uidValidity, flags } = row
    // Flags are picked one by one to have the same order as above, since the JSON texts are
    // compared.
    const ours = JSON.stringify([
      uidValidity,
      row.messageId,
      { seen: flags.seen, flagged: flags.flagged, answered: flags.answered }
    ])
    return [
      ...(ours === theirs ? [] : [`${folder} ${uid} is ${ours} in the page and ${theirs} on the server`]),
      ...(withBody.has(row.id) ? [] : [`${folder} ${uid} has no body in the page`])
    ]
  })
  const surplus = [...cached.values()].map(({ uid, messageId }) => `${folder} ${uid} ${messageId} is only in the page`)
  return [...differences, ...surplus]
}
