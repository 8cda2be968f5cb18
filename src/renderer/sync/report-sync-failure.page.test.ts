/*
 * Plays looks at the inboxes of two accounts against the real stores and checks which notice stays
 * on screen. The stores and the failure memory are shared, so each look builds on the notice left
 * by the one before.
 */
import { beforeEach, expect, test } from 'vitest'
import { LOGIN_FAILED_MESSAGE } from '../../shared/login-failures.ts'
import type { MailAccount } from '../../shared/mail-account.ts'
import { useApp } from '../state/app.ts'
import { useUi } from '../state/ui.ts'
import { reportingFailure, syncFailures } from './report-sync-failure.ts'

const toasts = () => useUi.getState().toasts

beforeEach(() => {
  const account = (id: string) => ({ id, email: `${id}@mail.test` }) as MailAccount
  useApp.getState().setAccounts([account('home'), account('work')])
})

const look = (accountId: string, problem?: string) => {
  const folder = { accountId, folder: 'INBOX' }
  // Without this, a first failure would be no news and no notice would appear.
  syncFailures.await(folder)
  return reportingFailure(folder, async () => {
    if (problem !== undefined) throw new Error(problem)
  })
}

test('a mailbox that wants a new password says so until it has one, and where to enter it', async () => {
  await look('home', 'The server is away.')
  await look('work', LOGIN_FAILED_MESSAGE)
  expect(toasts()).toMatchObject([{ stays: true, message: expect.stringContaining('home@mail.test: The server') }])
  // Home comes first in the notice, yet the action opens work, the account that has to sign in.
  toasts()[0]?.action?.run()
  expect(useUi.getState().settings).toMatchObject({ accountId: 'work' })
  await look('home')
  expect(toasts().map(({ message }) => message)).toEqual([`work@mail.test: ${LOGIN_FAILED_MESSAGE}`])
  await look('work')
  expect(toasts()).toEqual([])
})
