import { z } from 'zod'
import { IPC } from '../../bridge/channels.ts'
import type { SyncFailure } from '../../bridge/sync.ts'
import { MAX_ACCOUNT_SYNC_CHANGES, MAX_ACCOUNT_SYNC_ITEM_CHARS } from '../../shared/ai-limits.ts'
import { GENERIC_ERROR } from '../requests/describe-error.ts'
import { requestDoor } from '../requests/request-door.ts'
import type { TrustedIpc } from '../shell/trusted-ipc.ts'
import { accountOf, type SyncAccess } from './sync-access.ts'
import { SYNC_KEY, SyncClient } from './sync-client.ts'
import { SyncError, syncFailureReason } from './sync-error.ts'

/** Not the calendars: their items hold the feed addresses, which the page must not see. */
const kindSchema = z.literal('reply-drafts')
const keySchema = z.string().regex(SYNC_KEY)
const dataSchema = z
  .record(z.string(), z.unknown())
  .refine((data) => jsonLength(data) <= MAX_ACCOUNT_SYNC_ITEM_CHARS, 'the item is too large')
const changesSchema = z
  .array(
    z.union([
      z.strictObject({ key: keySchema, deleted: z.literal(true) }),
      z.strictObject({ key: keySchema, data: dataSchema })
    ])
  )
  .min(1)
  .max(MAX_ACCOUNT_SYNC_CHANGES)
  .refine((changes) => new Set(changes.map(({ key }) => key)).size === changes.length, 'each key may appear only once')

const register = requestDoor({
  tag: 'sync',
  unexpected: () => GENERIC_ERROR,
  refusal: () => 'This sync request was not valid.'
})

/** Lets the page sync its items under the session, which it never sees. Failures are answers like any other. */
export function registerSyncIpc(ipc: TrustedIpc, access: SyncAccess): void {
  register(ipc, IPC.syncPull, z.tuple([kindSchema, z.int().nonnegative()]), ([kind, since]) =>
    relay(access, (client) => client.pull(kind, since))
  )
  register(ipc, IPC.syncPush, z.tuple([kindSchema, changesSchema]), ([kind, changes]) =>
    relay(access, async (client) => ({ items: await client.push(kind, changes) }))
  )
}

async function relay<Answer extends object>(
  access: SyncAccess,
  ask: (client: SyncClient) => Promise<Answer>
): Promise<SyncFailure | (Answer & { readonly ok: true; readonly account: string })> {
  if (access.serviceUrl === null) return { ok: false, reason: 'off' }
  const session = access.currentSession()
  if (!session) return { ok: false, reason: 'signed-out' }
  try {
    return { ...(await ask(new SyncClient(session))), ok: true, account: accountOf(session) }
  } catch (error) {
    const reason = syncFailureReason(error)
    if (reason === 'signed-out') access.endSession(session.token, error)
    if (reason === 'failed') console.warn(`[sync] ${logText(error)}`)
    return { ok: false, reason }
  }
}

/** The words of another error might quote an item. */
function logText(error: unknown): string {
  if (error instanceof SyncError) return error.message
  return `the request failed (${error instanceof Error ? error.name : 'unknown error'})`
}

/** What crosses from the page may hold more than JSON can, such as a cycle. */
function jsonLength(data: object): number {
  try {
    return JSON.stringify(data).length
  } catch {
    return Infinity
  }
}
