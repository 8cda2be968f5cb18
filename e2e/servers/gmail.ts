/*
 * Answers Gmail API requests over a secure local server, from mailboxes held in memory that tests
 * can also fill and change directly. A request is logged first, then may be taken by an
 * interceptor or refused on purpose, and only then is its access token turned into an owner.
 * Sending is handled in the server's callback because it can touch several mailboxes; other paths
 * go to the owner's mailbox. There, additions, deletions and label changes also go into a numbered
 * history, from which a client can catch up.
 */
import { randomUUID } from 'node:crypto'
import type { LabelChange } from '../../src/shared/gmail-labels.ts'
import type { Names } from './names.ts'
import { startSecureServer } from './secure-server.ts'

/** A message as Gmail keeps it. */
export interface GmailStoredMessage {
  readonly id: string
  readonly threadId: string
  readonly source: Buffer
  /**
   * Replaced as a whole with its message when labels change, so a message read earlier from the
   * map keeps the labels it had then.
   */
  readonly labels: ReadonlySet<string>
  readonly receivedAt: number
  readonly sizeEstimate: number
}

export interface NewGmailMessage {
  readonly labels?: readonly string[]
  readonly receivedAt?: number
  /**
   * Without one the message starts a thread of its own, named by its own id.
   */
  readonly threadId?: string
  /** What Gmail says in place of the true size. */
  readonly sizeEstimate?: number
}

export interface GmailMailbox {
  readonly messages: ReadonlyMap<string, GmailStoredMessage>
  /** Mail arrives, in the inbox and unread unless told otherwise. Answers its id. */
  add(source: string | Uint8Array, message?: NewGmailMessage): string
  /** Another client of the user's changes labels. */
  changeLabels(id: string, change: LabelChange): void
  /** Gone for good. */
  delete(id: string): void
  /** Answers the label's id. */
  createLabel(name: string): string
  deleteLabel(id: string): void
  /** Gmail keeps a mailbox's history for about a week. */
  forgetHistory(): void
  /** From now on the message's source is refused with this status, or no longer. */
  refuseSource(id: string, status: number | undefined): void
}

export interface GmailServer {
  readonly names: Names
  mailbox(email: string): GmailMailbox
  /** Each request asks the first of these, which answers in the server's place or lets it do so. */
  readonly interceptors: ((request: Request, path: string) => Response | Promise<Response> | undefined)[]
  /** "GET /messages?labelIds=INBOX", oldest first. */
  readonly requests: string[]
  /** From now on one request in so many is answered with 503; 0 ends that. */
  stumble(oneIn: number): void
  /** The next request is answered with 429. */
  limitOnce(): void
  /** The requests that were refused in one of these two ways. */
  readonly stumbled: string[]
  stop(): Promise<void>
}

const SYSTEM_LABELS = [
  ...['INBOX', 'SENT', 'DRAFT', 'TRASH', 'SPAM', 'STARRED', 'UNREAD', 'IMPORTANT'],
  ...['CATEGORY_PROMOTIONS', 'CATEGORY_UPDATES', 'CHAT']
]
const THROWN_AWAY = ['TRASH', 'SPAM']
const USER_PATH = '/gmail/v1/users/me'

/** The Gmail API with mailboxes in memory; `ownerOf` tells whose access token a request brings. */
export async function startGmail(ownerOf: (accessToken: string) => string | undefined): Promise<GmailServer> {
  const mailboxes = new Map<string, Mailbox>()
  const requests: string[] = []
  const interceptors: GmailServer['interceptors'] = []
  const stumbled: string[] = []
  // Zero means never: a remainder by 0 is NaN, which equals nothing.
  let stumblesEvery = 0
  let limitsNext = false
  // Creates a mailbox the first time its address is named. The key is in lower case, as are the
  // addresses from recipientsOf, so the spelling of an address does not matter.
  const mailbox = (email: string): Mailbox => {
    const name = email.toLowerCase()
    const found = mailboxes.get(name) ?? new Mailbox(email)
    mailboxes.set(name, found)
    return found
  }

  const server = await startSecureServer(async (request) => {
    const url = new URL(request.url)
    // Uploads and plain calls come out alike: "/upload/gmail/v1/users/me/messages/send" and the
    // same address without "/upload" both become "/messages/send".
    const path = url.pathname.replace(/^\/upload/, '').replace(USER_PATH, '')
    const line = `${request.method} ${path}${url.search}`
    // The new length of the log is this request's number, counted from 1. With stumble(3), numbers
    // 3, 6 and 9 are refused; requests that an interceptor answers count too.
    const count = requests.push(line)
    const intercepted = await interceptors[0]?.(request, path)
    if (intercepted) return intercepted

    // A pending limit goes before a stumble and is used up by this one request. It stays pending
    // while interceptors answer. Both refusals come before the token is looked at, so nothing in a
    // mailbox has changed by then.
    if (limitsNext || count % stumblesEvery === 0) {
      const answer = limitsNext ? refusal(429, 'rateLimitExceeded') : refusal(503, 'backendError')
      limitsNext = false
      stumbled.push(line)
      return answer
    }

    const owner = ownerOf(request.headers.get('Authorization')?.replace('Bearer ', '') ?? '')
    if (owner === undefined) return refusal(401)
    const own = mailbox(owner)
    if (path === '/messages/send') {
      // The full pathname decides, since "/upload" has already been cut from path.
      const { raw: given, threadId } = await readSent(request, url.pathname.startsWith('/upload'))
      if (threadId !== undefined && !own.messages.values().some((message) => message.threadId === threadId)) {
        return refusal(404, 'notFound')
      }
      // Done before any copy is stored, so that sender and receivers hold the same Message-ID.
      const raw = withNewMessageId(given)
      // Only mailboxes that exist by now receive anything. All unknown addresses become one
      // undefined, which is passed over below, and somebody named in both To and Cc gets one copy.
      const receivers = new Set(recipientsOf(raw).map((recipient) => mailboxes.get(recipient)))
      // Mail to oneself is one message with both labels.
      const labels = receivers.delete(own) ? ['SENT', 'INBOX', 'UNREAD'] : ['SENT']
      // Receivers must not see the Bcc line, while the sender's copy keeps it. The sender's
      // threadId is not passed on, so each received copy starts a thread in its own mailbox.
      for (const receiver of receivers) receiver?.add(withoutBcc(raw))
      const id = own.add(raw, { labels, ...(threadId && { threadId }) })
      return Response.json({ id, threadId: own.messages.get(id)?.threadId, labelIds: labels })
    }
    return own.answer(path, url.searchParams, request.method === 'POST' ? await readBody(request) : {})
  })
  return {
    names: { 'gmail.googleapis.com:443': server.port },
    mailbox,
    interceptors,
    requests,
    stumbled,
    stumble(oneIn) {
      stumblesEvery = oneIn
    },
    limitOnce() {
      limitsNext = true
    },
    stop: () => server.stop()
  }
}

export function refusal(status: number, ...reasons: readonly string[]): Response {
  const errors = reasons.map((reason) => ({ domain: 'usageLimits', reason }))
  return Response.json({ error: { code: status, message: 'Refused', errors } }, { status })
}

interface HistoryEntry {
  readonly id: number
  readonly [event: string]: unknown
}

/**
 * Shared by all mailboxes, so an id is found in one of them only. The ids have equally many
 * hexadecimal digits, so comparing them as text gives the order of arrival, on which the sorting
 * in list relies.
 */
let nextId = 0x1900000000000

class Mailbox implements GmailMailbox {
  readonly messages = new Map<string, GmailStoredMessage>()
  private readonly email: string
  private readonly userLabels = new Map<string, string>()
  private readonly refusedSources = new Map<string, number | undefined>()
  private history: HistoryEntry[] = []
  private historyId = 1000
  /**
   * The lowest startHistoryId that is still answered. The first change is recorded as 1001, so a
   * client that starts from 1000 sees it.
   */
  private oldestHistoryId = 1000

  constructor(email: string) {
    this.email = email
  }

  add(source: string | Uint8Array, message: NewGmailMessage = {}): string {
    const id = (nextId++).toString(16)
    const bytes = Buffer.from(source)
    this.messages.set(id, {
      id,
      threadId: message.threadId ?? id,
      source: bytes,
      labels: new Set(message.labels ?? ['INBOX', 'UNREAD']),
      receivedAt: message.receivedAt ?? Date.now(),
      sizeEstimate: message.sizeEstimate ?? bytes.byteLength
    })
    this.record('messagesAdded', id)
    return id
  }

  /**
   * Records only what really changes: adding STARRED and UNREAD to an unread message yields one
   * entry, for STARRED. An unknown id is ignored, so batchModify passes over messages that are
   * gone.
   */
  changeLabels(id: string, { addLabelIds = [], removeLabelIds = [] }: LabelChange): void {
    const message = this.messages.get(id)
    if (!message) return
    const added = addLabelIds.filter((label) => !message.labels.has(label))
    const removed = removeLabelIds.filter((label) => message.labels.has(label))
    const labels = new Set([...message.labels, ...added].filter((label) => !removed.includes(label)))
    this.messages.set(id, { ...message, labels })
    if (added.length > 0) this.record('labelsAdded', id, added)
    if (removed.length > 0) this.record('labelsRemoved', id, removed)
  }

  delete(id: string): void {
    this.messages.delete(id)
    this.record('messagesDeleted', id)
  }

  createLabel(name: string): string {
    const id = `Label_${this.userLabels.size + 1}`
    this.userLabels.set(id, name)
    return id
  }

  deleteLabel(id: string): void {
    this.userLabels.delete(id)
    // Goes through changeLabels so that each message that had the label gets a history entry.
    // Setting a key that the map already has does not disturb the walk over its keys.
    for (const message of this.messages.keys()) this.changeLabels(message, { removeLabelIds: [id] })
  }

  forgetHistory(): void {
    this.history = []
    // Moving the number on makes every historyId given out before too old: if it was 1004, it is
    // now 1005, so a start of 1004 gets 404 and 1005 an empty history.
    this.oldestHistoryId = ++this.historyId
  }

  refuseSource(id: string, status: number | undefined): void {
    this.refusedSources.set(id, status)
  }

  answer(path: string, query: URLSearchParams, body: Body): Response {
    if (path === '/profile') return Response.json({ emailAddress: this.email, historyId: String(this.historyId) })
    if (path === '/labels') return Response.json({ labels: this.labels() })
    if (path === '/history') return this.changes(query)
    if (path === '/messages') return this.list(query)
    if (path === '/messages/batchModify') {
      const { ids = [], addLabelIds = [], removeLabelIds = [] } = body
      const changeable = (label: string) =>
        this.userLabels.has(label) || (SYSTEM_LABELS.includes(label) && label !== 'SENT' && label !== 'DRAFT')
      // Everything is checked before the first change, so a refused request leaves all messages as
      // they were. Labels to be removed must be known as well.
      if (ids.length > 1000 || ![...addLabelIds, ...removeLabelIds].every(changeable))
        return refusal(400, 'invalidArgument')
      for (const id of ids) this.changeLabels(id, body)
      return new Response(null, { status: 204 })
    }
    const [, , id = ''] = path.split('/')
    const message = this.messages.get(id)
    if (!message) return refusal(404, 'notFound')
    // Only the raw format is refused; the message's labels, date and size can still be read.
    const refusedWith = query.get('format') === 'raw' ? this.refusedSources.get(id) : undefined
    if (refusedWith !== undefined) return refusal(refusedWith, 'failedPrecondition')
    return Response.json(this.describe(message, query.get('format')))
  }

  private record(event: string, id: string, labelIds?: readonly string[]): void {
    const message = { id, threadId: this.messages.get(id)?.threadId ?? id }
    // Counting up first keeps the mailbox's historyId equal to that of its newest entry.
    this.history.push({ id: ++this.historyId, [event]: [{ message, ...(labelIds && { labelIds }) }] })
  }

  private labels(): object[] {
    return [
      ...SYSTEM_LABELS.map((id) => ({ id, name: id, type: 'system' })),
      ...[...this.userLabels].map(([id, name]) => ({ id, name, type: 'user' }))
    ]
  }

  private changes(query: URLSearchParams): Response {
    const start = Number(query.get('startHistoryId'))
    // A missing startHistoryId counts as 0 and is refused here too. The start itself is left out
    // of the answer below, as the client already knows that state.
    if (start < this.oldestHistoryId) return refusal(404, 'notFound')
    const { items, nextPageToken } = page(
      this.history.filter(({ id }) => id > start),
      query
    )
    return Response.json({
      historyId: String(this.historyId),
      ...(items.length > 0 && { history: items.map(({ id, ...events }) => ({ id: String(id), ...events })) }),
      ...(nextPageToken && { nextPageToken })
    })
  }

  private list(query: URLSearchParams): Response {
    const [wanted, search] = [query.getAll('labelIds'), query.get('q') ?? '']
    // Turns "after:1700000000" into milliseconds, the unit of receivedAt. A missing word gives
    // NaN, with which every comparison is false; the negated tests below then let all messages
    // pass. "after" includes its moment, "before" does not.
    const seconds = (word: string) => Number(new RegExp(`${word}:(\\d+)`).exec(search)?.[1] ?? Number.NaN) * 1000
    const [after, before] = [seconds('after'), seconds('before')]
    const matches = [...this.messages.values()].filter(
      ({ labels, receivedAt }) =>
        wanted.every((label) => labels.has(label)) &&
        (query.get('includeSpamTrash') === 'true' || !THROWN_AWAY.some((each) => labels.has(each))) &&
        (!search.includes('is:unread') || labels.has('UNREAD')) &&
        !(receivedAt < after) &&
        !(receivedAt >= before)
    )
    // A token names a place in time, so that a walk skips nothing when mail above it leaves.
    const placeOf = ({ receivedAt, id }: GmailStoredMessage) => `${String(receivedAt).padStart(16, '0')}-${id}`
    const token = query.get('pageToken')
    // Newest first, and the later id first within one millisecond. The padded time followed by the
    // id sorts the same way as text, so "less than the token" means "further down the list".
    const rest = matches
      .filter((message) => token === null || placeOf(message) < token)
      .sort((a, b) => b.receivedAt - a.receivedAt || (a.id < b.id ? 1 : -1))
    const items = rest.slice(0, Number(query.get('maxResults') ?? 100))
    const last = items.at(-1)
    // Five matches with maxResults=2 give pages of 2, 2 and 1. On the last, items is as long as
    // rest, so this is false and the answer has no token.
    const nextPageToken = last && items.length < rest.length && placeOf(last)
    return Response.json({
      ...(items.length > 0 && { messages: items.map(({ id, threadId }) => ({ id, threadId })) }),
      ...(nextPageToken && { nextPageToken }),
      resultSizeEstimate: matches.length
    })
  }

  private describe(message: GmailStoredMessage, format: string | null): object {
    const { id, threadId, labels, receivedAt, sizeEstimate, source } = message
    if (format === 'raw') return { id, raw: source.toString('base64url') }
    // Latin-1 gives one character for each byte, so a character cut in half at the limit does no
    // harm.
    const date = /^Date:\s*(.*)$/im.exec(source.subarray(0, 10_000).toString('latin1'))?.[1]
    return {
      id,
      threadId,
      labelIds: [...labels],
      internalDate: String(receivedAt),
      sizeEstimate,
      payload: date === undefined ? {} : { headers: [{ name: 'Date', value: date.trim() }] }
    }
  }
}

function page<Item>(all: readonly Item[], query: URLSearchParams): { items: Item[]; nextPageToken?: string } {
  // Here a token is a plain offset: 250 entries come as 0 to 99 with token "100", then 100 to 199
  // with "200", then the rest without one. New history is appended at the end, which leaves
  // earlier offsets in place.
  const start = Number(query.get('pageToken') ?? 0)
  const end = start + Number(query.get('maxResults') ?? 100)
  return { items: all.slice(start, end), ...(end < all.length && { nextPageToken: String(end) }) }
}

interface Body extends LabelChange {
  readonly ids?: readonly string[]
  readonly raw?: string
  readonly threadId?: string
}

async function readBody(request: Request): Promise<Body> {
  const text = await request.text()
  return text === '' ? {} : JSON.parse(text)
}

async function readSent(request: Request, upload: boolean): Promise<{ raw: Buffer; threadId?: string | undefined }> {
  if (!upload) {
    const { raw = '', threadId } = await readBody(request)
    return { raw: Buffer.from(raw, 'base64url'), threadId }
  }
  const boundary = /boundary=(\S+)/.exec(request.headers.get('Content-Type') ?? '')?.[1]
  // Latin-1 takes every byte to one character and back, so the message survives the splitting
  // unchanged, whatever its encoding.
  const body = Buffer.from(await request.arrayBuffer()).toString('latin1')
  const [, json = '', message = ''] = body.split(`--${boundary}`)
  // Skips a part's own headers up to the blank line, and drops the line break that belongs to the
  // next boundary.
  const contents = (part: string) => part.slice(part.indexOf('\r\n\r\n') + 4, -2)
  return { raw: Buffer.from(contents(message), 'latin1'), threadId: JSON.parse(contents(json)).threadId }
}

function recipientsOf(raw: Buffer): string[] {
  const headers = raw.toString('latin1').split('\r\n\r\n', 1)[0] ?? ''
  const fields = headers.replace(/\r\n[ \t]+/g, ' ').match(/^(?:To|Cc|Bcc):.*$/gim) ?? []
  return fields.flatMap((field) => field.match(/[^\s<>,:"]+@[^\s<>,"]+/g) ?? []).map((email) => email.toLowerCase())
}

/** Gmail may give what it sends a Message-ID of its own. */
function withNewMessageId(raw: Buffer): Buffer {
  const header = `Message-ID: <${randomUUID()}@mail.gmail.com>\r\n`
  // Takes the header's continuation lines along with it. A message without a Message-ID stays as
  // it is.
  return Buffer.from(raw.toString('latin1').replace(/^Message-ID:.*\r\n(?:[ \t].*\r\n)*/im, header), 'latin1')
}

function withoutBcc(raw: Buffer): Buffer {
  // Folded continuation lines must go as well, or they would join the header before and reveal
  // addresses.
  return Buffer.from(raw.toString('latin1').replace(/^Bcc:.*\r\n(?:[ \t].*\r\n)*/im, ''), 'latin1')
}
