/*
 * Runs the accounts tab in a real browser page on top of the demo bridge, with the real stores and
 * the local database. The tests click through editing, reconnecting and removing, and spy on the
 * bridge to see what would be sent. Promises that a test settles by hand keep a request pending
 * while the page is checked. The last two tests call the refresh and the cleanup directly and look
 * at the stores. UI state, mocks and the rendered page are reset after each test, but the database
 * is not.
 */
import { createRoot, type Root } from 'react-dom/client'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import '../kit/theme.css'
import type { MailAccount } from '../../shared/mail-account.ts'
import { useCompose } from '../composer/compose-store.ts'
import { createDraft } from '../composer/create-draft.ts'
import { loadSignatures, saveSignature } from '../composer/signatures.ts'
import { createDemoBridge } from '../demo/demo-bridge.ts'
import { ConfirmDialog } from '../kit/confirm.tsx'
import { useApp } from '../state/app.ts'
import { getBridge, provideDemoBridge } from '../state/bridge.ts'
import { useUi } from '../state/ui.ts'
import { db } from '../store/database.ts'
import { makeMessage } from '../testing/make-message.ts'
import { AccountsSettingsTab } from './accounts-settings.tsx'
import { forgetRemovedAccounts } from './forget-removed-accounts.ts'
import { refreshAccounts } from './refresh-accounts.ts'

// Has to come before getBridge below, which hands out the bridge provided here.
provideDemoBridge(createDemoBridge)

const { accounts, mail } = getBridge()
/**
 * Exact names matter: "Edit …" and "More options for …" contain the same address, and "Remove" is
 * also the start of a menu item.
 */
const button = (name: string) => page.getByRole('button', { name, exact: true })
const choose = async (email: string, item: string) => {
  await button(`More options for ${email}`).click()
  await page.getByRole('menuitem', { name: item }).click()
}
const lastToast = () => useUi.getState().toasts.at(-1)?.message
const gmail = 'mara.lindqvist@gmail.example'

let root: Root
// The tab and the confirmation dialog are rendered side by side, since removing an account asks
// through the dialog. Waiting for the refresh gives each test a loaded account list.
beforeEach(async () => {
  root = createRoot(document.body.appendChild(document.createElement('div')))
  root.render(
    <>
      <AccountsSettingsTab />
      <ConfirmDialog />
    </>
  )
  await refreshAccounts()
})
afterEach(() => {
  // The store outlives the rendered page, so an editor left open would still be open in the next
  // test.
  useUi.getState().closeSettings()
  root.unmount()
  vi.restoreAllMocks()
})

test('an editor sends what was changed, and closes', async () => {
  const update = vi.spyOn(accounts, 'update')
  await choose(gmail, 'Account Settings…')
  // Opened from the menu, the editor must end up with the focus, and not the menu's button.
  await expect.element(page.getByLabelText('Sender name')).toHaveFocus()
  await expect.element(button('Save')).toBeDisabled()
  await page.getByLabelText('Account name').fill('Work')
  // Enter submits the form from within the field, which works only because the new name has
  // enabled Save.
  await userEvent.keyboard('{Enter}')

  await expect.element(page.getByRole('form')).not.toBeInTheDocument()
  // The label alone is sent; the untouched sender name and the empty password stay out.
  expect(update.mock.calls).toEqual([[{ accountId: 'demo-gmail', label: 'Work' }]])
  await expect.element(button(`Edit ${gmail}`)).toHaveTextContent(`Work · ${gmail}`)
})

test('a failure is told in the editor, or in the window once the editor has gone', async () => {
  // Each save takes the next of these promises, so the test decides when it fails and what is on
  // the screen by then.
  const failures = [Promise.withResolvers<MailAccount>(), Promise.withResolvers<MailAccount>()] as const
  const update = vi.spyOn(accounts, 'update')
  for (const { promise } of failures) update.mockReturnValueOnce(promise)
  await button(`Edit ${gmail}`).click()
  await page.getByLabelText('Password').fill('abcd efgh ijkl mnop')
  await button('Save').click()
  await expect.element(button('Checking your mailbox…')).toBeDisabled()
  failures[0].reject(new Error('Login failed'))
  await expect.element(page.getByRole('alert')).toHaveTextContent('Login failed')
  // The blanks between the groups are gone from what was sent.
  expect(update.mock.lastCall).toEqual([{ accountId: 'demo-gmail', password: 'abcdefghijklmnop' }])

  // The first failure left the editor open with its draft, so the same password can be submitted
  // again.
  await button('Save').click()
  // Closes the editor while the second save is still pending; its failure then has only the toast
  // to appear in.
  useUi.getState().closeSettings()
  await expect.element(page.getByRole('form')).not.toBeInTheDocument()
  failures[1].reject(new Error('Login failed'))
  await expect.poll(lastToast).toBe(`Could not save ${gmail}: Login failed`)
})

test('a reconnected mailbox shows its folders anew', async () => {
  const signIn = Promise.withResolvers<MailAccount>()
  const connect = vi.spyOn(accounts, 'connectOAuth').mockReturnValue(signIn.promise)
  const listFolders = vi.spyOn(mail, 'listFolders')
  await choose(gmail, 'Reconnect')
  await expect.element(page.getByRole('status')).toHaveTextContent('Finish sign-in in your browser.')
  // Another account than the one signing in: its Reconnect has to be disabled as well.
  await button('More options for mara.lindqvist@outlook.example').click()
  await expect.element(page.getByRole('menuitem', { name: 'Reconnect' })).toHaveAttribute('aria-disabled', 'true')
  await userEvent.keyboard('{Escape}')

  const [account] = await accounts.list()
  // Until this resolves, the sign-in counts as running and the status note stays.
  if (account) signIn.resolve(account)
  await expect.poll(lastToast).toBe(`Reconnected ${gmail}`)
  expect(connect.mock.calls).toEqual([[{ provider: 'gmail', accountId: 'demo-gmail' }]])
  expect(listFolders).toHaveBeenCalledWith('demo-gmail')
  await expect.element(page.getByRole('status')).not.toBeInTheDocument()
})

test('a removed mailbox leaves nothing behind', async () => {
  // A message of another account goes in as well, to show that the removal takes only its own.
  const kept = makeMessage({ accountId: 'demo-yahoo' })
  await db.messages.bulkPut([kept, makeMessage({ accountId: 'demo-icloud' })])
  await saveSignature('demo-icloud', 'Mara')
  // The view and the open draft both belong to the account about to be removed, so both have to
  // give way.
  useUi.getState().setView({ kind: 'folder', accountId: 'demo-icloud', folder: 'Sent' })
  useCompose.getState().open(createDraft('demo-icloud'))
  const email = 'mara.lindqvist@icloud.example'

  // Cancelling first shows that nothing is removed before the dialog is confirmed.
  await choose(email, 'Remove Account…')
  await button('Cancel').click()
  await expect.element(button(`Edit ${email}`)).toBeVisible()
  await choose(email, 'Remove Account…')
  await button('Remove').click()

  await expect.poll(lastToast).toBe(`Removed ${email}`)
  await expect.element(button(`Edit ${email}`)).not.toBeInTheDocument()
  expect(await db.messages.where('accountId').equals('demo-icloud').count()).toBe(0)
  expect(await db.messages.get(kept.id)).toBeDefined()
  expect(await loadSignatures()).toEqual({})
  // The folder shown is gone with its account, so the view falls back to the inbox.
  expect(useUi.getState().view).toEqual({ kind: 'inbox' })
  expect(useCompose.getState().draft).toBeNull()
})

test('the reader closes on the mail of a mailbox that is gone', async () => {
  const { selectMail } = useUi.getState()
  // Selects first and refreshes afterwards, so a selection that is lost was cleared by the
  // refresh.
  const selectedAfterRefresh = async (id: string) => {
    selectMail(id)
    await refreshAccounts()
    return useUi.getState().selectedMailId
  }
  // The part of the id before the first colon is the account: "demo-yahoo" is in the list, "gone"
  // is not.
  expect(await selectedAfterRefresh('demo-yahoo:INBOX:1:1')).toBe('demo-yahoo:INBOX:1:1')
  expect(await selectedAfterRefresh('gone:INBOX:1:1')).toBeNull()
})

test('what an interrupted removal left goes with the next start, unless the account list is empty', async () => {
  // Messages of earlier tests would spoil the exact count and keys expected below.
  await db.messages.clear()
  const kept = makeMessage({ accountId: 'demo-yahoo' })
  const left = makeMessage({ accountId: 'gone' })
  await db.messages.bulkPut([kept, left])
  const { setAccounts } = useApp.getState()
  const configured = useApp.getState().accounts
  // With no accounts in the list, both messages look orphaned, yet the cleanup must leave them
  // alone.
  setAccounts([])
  await forgetRemovedAccounts()
  expect(await db.messages.count()).toBe(2)
  setAccounts(configured)
  await forgetRemovedAccounts()
  // With the list back, only the message whose account is missing from it has gone.
  expect(await db.messages.toCollection().primaryKeys()).toEqual([kept.id])
})
