import { useCompose } from '../composer/compose-store.ts'
import { cancelAiDraft } from '../composer/writing/cancel-ai-draft.ts'
import { useFolders } from '../mailbox/folders.ts'
import { useApp } from '../state/app.ts'
import { getBridge } from '../state/bridge.ts'
import { useUi } from '../state/ui.ts'

/** Takes in the account list as it is now. Every change of an account ends here. */
export async function refreshAccounts(): Promise<void> {
  const accounts = await getBridge().accounts.list()
  const ids = accounts.map(({ id }) => id)
  useApp.getState().setAccounts(accounts)

  const { draft, close } = useCompose.getState()
  if (draft && !ids.includes(draft.accountId)) {
    cancelAiDraft()
    close()
  }
  useFolders.getState().keepAccounts(ids)
  const { view, selectedMailId, setView, selectMail, pruneFilterAccounts } = useUi.getState()
  pruneFilterAccounts(ids)
  // A mail's id begins with its account's.
  if (selectedMailId && !ids.some((id) => selectedMailId.startsWith(`${id}:`))) selectMail(null)
  if ('accountId' in view && !ids.includes(view.accountId)) setView({ kind: 'inbox' })
}
