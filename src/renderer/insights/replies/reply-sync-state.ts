/*
 * Keeps which account was synced, how far its changes were read and which drafts were removed in
 * one preference row; a row without an account counts as no state.
 */
import type { AccountSyncState } from '../../../shared/account-sync.ts'
import { db } from '../../store/database.ts'
import { fieldsOf, textsIn, wholeNumber } from '../stored-values.ts'

const SYNC_STATE_KEY = 'reply-drafts-sync'
const MAX_REMOVALS = 2000

/** Nothing before a sync has reached an account. */
export async function loadReplySyncState(): Promise<AccountSyncState | undefined> {
  const { account, cursor, removals } = fieldsOf((await db.prefs.get(SYNC_STATE_KEY))?.value)
  if (typeof account !== 'string' || account === '') return undefined
  return { account, cursor: wholeNumber(cursor), removals: [...new Set(textsIn(removals))] }
}

export async function storeReplySyncState(state: AccountSyncState): Promise<void> {
  // Cuts from the front, so past 2000 the keys added longest ago drop out.
  await db.prefs.put({ key: SYNC_STATE_KEY, value: { ...state, removals: state.removals.slice(-MAX_REMOVALS) } })
}
