import type { SyncAck, SyncChange, SyncItem } from '../../src/bridge/sync.ts'
import type { ApiHandler, ApiRequest, JsonApi } from './json-api.ts'
import { refusal } from './model.ts'

/** The service's side of the account sync. Tests change its settings as the operator would. */
export interface AccountSync {
  pageSize: number
  /** Items of one kind that an account may hold, beside the deleted ones. */
  limit: number
  /** Sees each answer after the service has done its work, and may hold it back or put another in its place. */
  intercept(answer: Response, request: ApiRequest): Response | Promise<Response>
  /** The oldest change first, deleted ones included. */
  items(email: string, kind: string): SyncItem[]
  /** What another device would push. */
  write(email: string, kind: string, change: SyncChange): SyncAck
  /** Loses everything; whoever pulls with an old cursor is told to start over. */
  reset(): void
}

type SignedIn = (
  handler: (user: { readonly email: string }, request: ApiRequest) => Response | Promise<Response>
) => ApiHandler

export function serveAccountSync(route: JsonApi['route'], signedIn: SignedIn): AccountSync {
  const shelves = new Map<string, Map<string, SyncItem>>()
  const shelf = (email: string, kind: string) => {
    const items = shelves.get(`${email} ${kind}`) ?? new Map<string, SyncItem>()
    shelves.set(`${email} ${kind}`, items)
    return items
  }
  const lastVersion = (email: string, kind: string) => sync.items(email, kind).at(-1)?.version ?? 0

  const sync: AccountSync = {
    pageSize: 200,
    limit: 1000,
    intercept: (answer) => answer,
    items: (email, kind) => [...shelf(email, kind).values()].sort((a, b) => a.version - b.version),
    write(email, kind, change) {
      const { key } = change
      const known = shelf(email, kind).get(key)
      if (known?.deleted) return { key, version: known.version, deleted: true }
      const ack = { key, version: lastVersion(email, kind) + 1, deleted: 'deleted' in change }
      shelf(email, kind).set(key, { ...change, ...ack })
      return ack
    },
    reset: () => shelves.clear()
  }

  const pull = (email: string, kind: string, { url }: ApiRequest) => {
    const since = Number(url.searchParams.get('since'))
    const reset = since > lastVersion(email, kind)
    const after = reset ? 0 : since
    const changed = sync.items(email, kind).filter(({ version }) => version > after)
    const items = changed.slice(0, sync.pageSize)
    return Response.json({ items, cursor: items.at(-1)?.version ?? after, more: changed.length > items.length, reset })
  }

  const push = (email: string, kind: string, { body }: ApiRequest) => {
    const changes = body.changes as readonly SyncChange[]
    const keys = new Set(changes.map(({ key }) => key))
    if (keys.size === 0 || keys.size > 100 || keys.size < changes.length)
      return refusal(400, { code: 'invalid_request' })
    const untouched = sync.items(email, kind).filter(({ key, deleted }) => !deleted && !keys.has(key))
    const written = changes.filter((change) => 'data' in change)
    if (untouched.length + written.length > sync.limit) return refusal(409, { code: 'sync_limit' })
    return Response.json({ items: changes.map((change) => sync.write(email, kind, change)) })
  }

  const handler = (answer: typeof pull) =>
    signedIn(({ email }, request) =>
      sync.intercept(answer(email, request.url.pathname.slice('/v1/sync/'.length), request), request)
    )
  route('GET /v1/sync/*', handler(pull))
  route('POST /v1/sync/*', handler(push))
  return sync
}
