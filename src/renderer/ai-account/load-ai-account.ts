import { useEffect } from 'react'
import { canUseAi } from '../insights/ai-access.ts'
import { digestBacklog } from '../insights/digests/digest-backlog.ts'
import { useApp } from '../state/app.ts'
import { getBridge } from '../state/bridge.ts'

export async function refreshAiAccount(): Promise<void> {
  useApp.getState().setAi(await getBridge().ai.getAccount())
}

/** The first look at the service and the account. Never fails: an account that can't be read stays unknown. */
export async function loadAiAccount(): Promise<void> {
  const { setAiService, setAiAsked } = useApp.getState()
  try {
    setAiService((await getBridge().ai.mailboxOptions()).available)
  } catch (error) {
    console.error('[pelliwick] Could not read the mailbox sign-in options.', error)
  }
  try {
    await refreshAiAccount()
  } catch (error) {
    console.error('[pelliwick] Could not load the Pelliwick AI account.', error)
  }
  setAiAsked()
}

/** Reads the account again each time a screen that tells of it is shown. */
export function useFreshAiAccount(wanted = true): void {
  useEffect(() => {
    if (!wanted) return
    refreshAiAccount().catch((error: unknown) => {
      console.error('[pelliwick] Could not refresh the Pelliwick AI account.', error)
    })
  }, [wanted])
}

/** Who has just got AI finds the newest mail summarized, unless they have turned that off. */
export function catchUpOnSummaries(): void {
  const { prefs, ai } = useApp.getState()
  if (!prefs.autoDigest || !canUseAi(ai)) return
  digestBacklog().catch((error: unknown) => console.error('[digest] backlog failed:', error))
}
