/*
 * Checks the in-memory sync by pushing and pulling under a sign-in that changes midway; the
 * account callback reads the variable anew at each call.
 */
import { expect, test } from 'vitest'
import type { AiAccount } from '../../bridge/ai-account.ts'
import { createDemoSync } from './demo-sync.ts'

test('items come page by page, stay deleted, and belong to who is signed in', async () => {
  let email: string | null = 'mara@example.com'
  const sync = createDemoSync(async () => (email ? { signedIn: true, email } : { signedIn: false }) as AiAccount)
  const many = Array.from({ length: 201 }, (_, n) => ({ key: `${n}`, data: {} }))
  // The items take versions 1 to 201, and the deletion moves key 0 on to 202. That leaves 201
  // items, one more than a page holds.
  await sync.push('', [...many, { key: '0', deleted: true }])
  expect(await sync.push('', [{ key: '0', data: {} }])).toMatchObject({ items: [{ version: 202, deleted: true }] })
  // The first page covers versions 2 to 201, since version 1 was overwritten.
  expect(await sync.pull('', 0)).toMatchObject({ cursor: 201, more: true, reset: false })
  expect(await sync.pull('', 201)).toMatchObject({ items: [{ key: '0', deleted: true }], more: false })
  email = 'other@example.com'
  expect(await sync.pull('', 202)).toMatchObject({ items: [], cursor: 0, reset: true })
  email = null
  expect(await sync.pull('', 0)).toEqual({ ok: false, reason: 'signed-out' })
})
