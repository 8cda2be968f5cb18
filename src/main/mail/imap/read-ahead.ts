import type { ImapFlow } from 'imapflow'
import { firstBatch } from './download-messages.ts'
import { fetchNamed, streamSources } from './fetch-messages.ts'
import type { FolderLine } from './folder-line.ts'
import { ParsedMessages } from './parsed-messages.ts'

// Whoever asks for a page of older mail will want the next. It is downloaded while this one is parsed, stored and
// looked at. Only its contents are of use later: they never change under their number, unlike flags and existence.

/** One page at most for each connection, and gone with it. */
const pagesAhead = new WeakMap<ImapFlow, ParsedMessages>()

/** Downloads as many of these as make one batch, unless the connection has other work. */
export function readAhead(line: FolderLine, uids: readonly number[]): void {
  if (uids.length === 0 || line.hasBroken) return
  const { client } = line.session
  line.session.meanwhile(async () => {
    const listed = await fetchNamed(client, uids, { size: true })
    const parsed = new ParsedMessages(line)
    pagesAhead.set(client, parsed)
    for await (const item of streamSources(client, firstBatch(listed))) await parsed.add(item)
  })
}

/** What was read ahead of this folder as it is numbered now. */
export function takeReadAhead({ session, path, uidValidity }: FolderLine): ParsedMessages | undefined {
  const parsed = pagesAhead.get(session.client)
  if (parsed?.line.path !== path) return undefined
  pagesAhead.delete(session.client)
  return parsed.line.uidValidity === uidValidity ? parsed : undefined
}
