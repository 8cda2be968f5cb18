import { Suspense } from 'react'
import { fetchedInIdle } from '../kit/fetched-in-idle.tsx'
import { useUi } from '../state/ui.ts'

const AddAccount = fetchedInIdle(async () => (await import('./add-account.tsx')).AddAccount)

/** Mounted once. What it shows is made anew each time it opens, so nothing typed before is left. */
export function AddAccountDialog() {
  const open = useUi(({ addAccountOpen }) => addAccountOpen)
  const provider = useUi(({ addAccountProvider }) => addAccountProvider)
  return <Suspense>{open && <AddAccount key={provider} requested={provider} />}</Suspense>
}
