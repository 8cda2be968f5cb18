import { useEffect, useState } from 'react'
import type { MailAccount } from '../../shared/mail-account.ts'
import { accountNameWithEmail } from '../../shared/providers.ts'
import { getBridge } from '../state/bridge.ts'

export function App() {
  const [accounts, setAccounts] = useState<readonly MailAccount[]>([])
  useEffect(() => {
    void getBridge().accounts.list().then(setAccounts)
  }, [])
  return (
    <main className="grid h-full place-content-center gap-2">
      <h1 className="font-bold text-2xl">Pelliwick</h1>
      <ul>
        {accounts.map((account) => (
          <li key={account.id}>{accountNameWithEmail(account)}</li>
        ))}
      </ul>
    </main>
  )
}
