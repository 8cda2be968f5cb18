/*
 * Keeps a versioned item store for each signed-in address. Push gives an accepted change the next
 * number of that account's counter; pull returns the items numbered above the caller's cursor, a
 * page at a time, so a client goes on from the returned cursor while more is true. Both first ask
 * who is signed in, and answer with a failure when nobody is.
 */
import type { Bridge } from '../../bridge/bridge.ts'
import type { SyncAck, SyncChange, SyncFailure, SyncItem } from '../../bridge/sync.ts'

const PAGE_SIZE = 200
const SIGNED_OUT: SyncFailure = { ok: false, reason: 'signed-out' }

interface AccountItems {
  version: number
  readonly items: Map<string, SyncItem>
}

/** The service's item sync, in memory. Each address that signs in has items of its own. */
export function createDemoSync(getAccount: Bridge['ai']['getAccount']): Bridge['sync'] {
  const signedInAs = async () => {
    const account = await getAccount()
    return account.signedIn ? account.email : null
  }
  const accounts = new Map<string, AccountItems>()
  const itemsOf = (name: string): AccountItems => {
    const stored = accounts.get(name) ?? { version: 0, items: new Map() }
    accounts.set(name, stored)
    return stored
  }

  return {
    async pull(_kind, since) {
      const name = await signedInAs()
      if (name === null) return SIGNED_OUT
      const { version, items } = itemsOf(name)
      // The page has kept its cursor over a reload, which this store hasn't survived.
      const reset = since > version
      const after = reset ? 0 : since
      // A map keeps a rewritten key in its old place, so the sort is needed: without it the last
      // version on a page could be higher than one still to come, and the cursor would skip that
      // item.
      const changed = [...items.values()].filter((item) => item.version > after).sort((a, b) => a.version - b.version)
      const page = structuredClone(changed.slice(0, PAGE_SIZE))
      const cursor = page.at(-1)?.version ?? after
      return { ok: true, account: name, items: page, cursor, more: changed.length > page.length, reset }
    },
    async push(_kind, changes) {
      const name = await signedInAs()
      if (name === null) return SIGNED_OUT
      return { ok: true, account: name, items: changes.map((change) => write(itemsOf(name), change)) }
    }
  }
}

/** A key that was deleted stays deleted. */
function write(stored: AccountItems, change: SyncChange): SyncAck {
  const { key } = change
  const known = stored.items.get(key)
  // Answers with the old version and leaves the counter alone, so a late edit can't bring the item
  // back.
  if (known?.deleted) return { key, version: known.version, deleted: true }
  const ack = { key, version: ++stored.version, deleted: 'deleted' in change }
  stored.items.set(key, { ...ack, ...('data' in change && { data: structuredClone(change.data) }) })
  return ack
}
