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

test.each([
  { showing: 'none', every: Number.POSITIVE_INFINITY, pages: 30, says: 'No older mail' },
  { showing: 'every other', every: 2, pages: 20, says: 'Load older mail' }
])('one press goes on past pages of which the list shows little: $showing', async ({ every, pages, says }) => {
  await clearDatabase()
  useApp.getState().setAccounts([{ id: 'account', email: 'me@example.org' } as MailAccount])
  const folder = { accountId: 'account', folder: 'Archive' }
  const folders = [folder]
  await db.syncStates.put({ ...folder, uidValidity: 1, highestUid: 31, oldestUid: 31, lastSyncAt: 1 })
  const frame = document.body.appendChild(document.createElement('div'))
  const root = createRoot(frame)
  onTestFinished(() => root.unmount())
  const fetchOlder = vi.spyOn(getBridge().mail, 'fetchOlder').mockImplementation(async ({ beforeUid }) => {
    const oldestUid = beforeUid - 1
    const messages = [makeMessage({ ...folder, uid: oldestUid })]
    root.render(<OlderMailFooter folders={folders} rows={1 + Math.floor((31 - oldestUid) / every)} />)
    return { ...folder, uidValidity: 1, oldestUid, messages, exhausted: oldestUid === 1, reset: false }
  })
  onTestFinished(() => fetchOlder.mockRestore())
  root.render(<OlderMailFooter folders={folders} rows={1} />)
  await page.getByRole('button', { name: 'Load older mail' }).click()
  await expect.element(page.getByText(says)).toBeVisible()
  expect(fetchOlder).toHaveBeenCalledTimes(pages)
})
