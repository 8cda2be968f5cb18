import { parsers } from '../parsing/parser-pool.ts'
import { fetchMessages } from './fetch-messages.ts'
import { type ImapSession, withRefreshedFolder } from './imap-session.ts'

/** Names the request that a mail of the maker's service answers. */
const ARRIVAL_HEADERS = ['x-pelliwick-request']
const ARRIVAL_TEXT_MAX_BYTES = 32 * 1024

/** Where a folder's newest mail stands; what has a higher UID arrived later. */
export interface ArrivalMark {
  readonly path: string
  readonly after: number
}

export interface Arrival {
  readonly uid: number
  readonly subject: string
  /** The header lines that were asked for, as the server has them. */
  readonly headers: string
  /** Only of a short message without those headers. */
  readonly text?: string
}

/** Marks the inbox and the junk folder, where a mail that is waited for may land. */
export async function arrivalMarks(session: ImapSession): Promise<ArrivalMark[]> {
  const junk = await session.folders.find(session.client, ['junk'])
  const marks: ArrivalMark[] = []
  for (const path of new Set(['INBOX', ...(junk === undefined ? [] : [junk])])) {
    const last = await withRefreshedFolder(session, path, ({ exists }) =>
      exists > 0 ? session.client.fetchOne('*', { uid: true }) : Promise.resolve(false as const)
    )
    marks.push({ path, after: last ? last.uid : 0 })
  }
  return marks
}

/** The few facts about the mail that came after a mark, and nothing of any other mail. */
export function arrivals(session: ImapSession, { path, after }: ArrivalMark): Promise<Arrival[]> {
  const { client } = session
  return withRefreshedFolder(session, path, async () => {
    const items = await fetchMessages(client, `${after + 1}:*`, {
      size: true,
      envelope: true,
      headers: ARRIVAL_HEADERS
    })
    const found: Arrival[] = []
    // A range up to "*" always holds the last message, even one below the range.
    for (const { uid, size = Number.POSITIVE_INFINITY, envelope, headers } of items.filter(({ uid }) => uid > after)) {
      const arrival = { uid, subject: envelope?.subject ?? '', headers: headers?.toString('utf8') ?? '' }
      const readsText = arrival.headers.trim() === '' && size <= ARRIVAL_TEXT_MAX_BYTES
      const [message] = readsText ? await fetchMessages(client, `${uid}`, { source: true }) : []
      found.push(message?.source ? { ...arrival, text: await decodedText(message.source) } : arrival)
    }
    return found
  })
}

async function decodedText(source: Buffer): Promise<string> {
  try {
    return await parsers.read('text', source)
  } catch {
    return source.toString('utf8')
  }
}
