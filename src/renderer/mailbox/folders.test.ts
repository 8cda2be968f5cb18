/*
 * Runs the folder store against a demo bridge whose listFolders is a mock, so that requests can be
 * counted and made to fail. The tests share that mock and the global store, which is why both are
 * reset before each one.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import type { MailFolder } from '../../shared/mail-message.ts'
import { createDemoBridge } from '../demo/demo-bridge.ts'
import { listedFolders, loadFolders, loadMissingFolderLists, useFolders } from './folders.ts'

/**
 * There is no inbox in this list, so leaveGoneFolders returns before it forgets anything.
 */
const SENT: MailFolder = { path: 'Gesendet', name: 'Gesendet', delimiter: '/', specialUse: 'sent' }
const listFolders = vi.fn(async (_accountId: string) => [SENT])
const bridge = createDemoBridge()
globalThis.pelliwick = { ...bridge, mail: { ...bridge.mail, listFolders } }

const status = (accountId: string) => useFolders.getState().lists[accountId]?.status

beforeEach(() => {
  // Without this, a ready list from an earlier test would keep loadMissingFolderLists from asking.
  useFolders.setState({ lists: {} })
  // Clears the recorded calls but keeps the implementation that answers with SENT.
  listFolders.mockClear()
  vi.spyOn(console, 'error').mockImplementation(() => {})
})

test('an account is asked once for its folders, and again only after a failure', async () => {
  listFolders.mockRejectedValueOnce(new Error('The server is away.'))
  // Not awaited, so that the next call meets a load still under way. The list isn't ready then,
  // yet the count stays at 1 because both calls share one request.
  const first = loadFolders('a')
  loadMissingFolderLists(['a'])
  await first
  expect(status('a')).toBe('error')
  expect(listFolders).toHaveBeenCalledTimes(1)

  loadMissingFolderLists(['a'])
  // loadMissingFolderLists returns no promise, so the status has to be polled.
  await expect.poll(() => status('a')).toBe('ready')
  loadMissingFolderLists(['a'])
  expect(listFolders).toHaveBeenCalledTimes(2)
})

test('a list in use survives a failed reload, and goes with its account', async () => {
  await loadFolders('a')
  // The reload fails while a ready list is shown, so loadFolders leaves it in place instead of
  // setting "error".
  listFolders.mockRejectedValueOnce(new Error('The server is away.'))
  await loadFolders('a')
  expect(status('a')).toBe('ready')
  useFolders.getState().keepAccounts(['b'])
  expect(status('a')).toBeUndefined()
})

test('a view lists the folders that are known', async () => {
  await loadFolders('a')
  const { lists } = useFolders.getState()
  const sent = { kind: 'mailbox', role: 'sent' } as const
  // Account b has no list and is skipped. A folder view, below, names its folder itself and needs
  // no list.
  expect(listedFolders(sent, ['b', 'a'], lists)).toEqual([{ accountId: 'a', folder: 'Gesendet' }])
  expect(listedFolders({ kind: 'folder', accountId: 'b', folder: 'X' }, ['b'], lists)).toEqual([
    { accountId: 'b', folder: 'X' }
  ])
  expect(listedFolders({ kind: 'inbox' }, ['a'], lists)).toEqual([])
})
