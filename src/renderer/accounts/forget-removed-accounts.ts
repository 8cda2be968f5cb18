import { leaveChatsOfAccount } from '../assistant/chats.ts'
import { removeSignature } from '../composer/signatures.ts'
import { useApp } from '../state/app.ts'
import { orphanedAccountIds, removeAccountData } from '../store/account-data.ts'
import { db } from '../store/database.ts'
import { forgetUnderway } from '../sync/mail-underway.ts'

/** Deletes what the page still keeps of an account that is gone. */
export async function forgetAccount(accountId: string): Promise<void> {
  leaveChatsOfAccount(accountId)
  await removeSignature(accountId)
  await removeAccountData(db, accountId)
  forgetUnderway(accountId)
}

/** Ends what an interrupted removal has left behind. */
export async function forgetRemovedAccounts(): Promise<void> {
  const { accounts } = useApp.getState()
  // No accounts at all looks the same as a lost list, and then the mail is all there is.
  if (accounts.length === 0) return
  try {
    const configured = accounts.map(({ id }) => id)
    for (const accountId of await orphanedAccountIds(db, configured)) await forgetAccount(accountId)
  } catch (error) {
    console.error('[pelliwick] Could not delete the data of removed accounts.', error)
  }
}
