import { createRoot } from 'react-dom/client'
import { expect, onTestFinished, test, vi } from 'vitest'
import { page } from 'vitest/browser'
import type { MailAccount } from '../../shared/mail-account.ts'
import { createDemoBridge } from '../demo/demo-bridge.ts'
import { useApp } from '../state/app.ts'
import { getBridge, provideDemoBridge } from '../state/bridge.ts'
import { db } from '../store/database.ts'
import { clearDatabase } from '../testing/clear-database.ts'
import { makeMessage } from '../testing/make-message.ts'
import { OlderMailFooter } from './older-mail-footer.tsx'

provideDemoBridge(createDemoBridge)

test('one press goes on past pages of which the list shows nothing', async () => {
  await clearDatabase()
  useApp.getState().setAccounts([{ id: 'account', email: 'me@example.org' } as MailAccount])
  const folder = { accountId: 'account', folder: 'Archive' }
  await db.syncStates.put({ ...folder, uidValidity: 1, highestUid: 9, oldestUid: 9, lastSyncAt: 1 })
  vi.spyOn(getBridge().mail, 'fetchOlder').mockImplementation(async ({ beforeUid }) => {
    const oldestUid = beforeUid - 1
    const messages = [makeMessage({ ...folder, uid: oldestUid })]
    return { ...folder, uidValidity: 1, oldestUid, messages, exhausted: oldestUid === 1, reset: false }
  })
  const frame = document.body.appendChild(document.createElement('div'))
  const root = createRoot(frame)
  onTestFinished(() => root.unmount())
  root.render(<OlderMailFooter folders={[folder]} rows={3} />)
  await page.getByRole('button', { name: 'Load older mail' }).click()
  await expect.element(page.getByText('No older mail')).toBeVisible()
})
