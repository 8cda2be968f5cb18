/*
 * Runs the signature store against the real preferences table, from overlapping saves to stored
 * values of the wrong shape.
 */
import { expect, test } from 'vitest'
import { db } from '../store/database.ts'
import { loadSignatures, removeSignature, saveSignature } from './signatures.ts'

test('signatures are kept side by side, cut and cleaned', async () => {
  await db.prefs.put({ key: 'signatures', value: { old: 'Old', broken: 7 } })
  // Typing saves at every key, so saves overlap.
  await Promise.all([saveSignature('a', 'Ann'), saveSignature('b', 'x'.repeat(2500)), saveSignature('a', 'Ann Lee')])
  // The number under `broken` is filtered out on reading, and 2500 characters are cut to 2000.
  expect(await loadSignatures()).toEqual({ old: 'Old', a: 'Ann Lee', b: 'x'.repeat(2000) })
  await saveSignature('a', ' \n')
  await removeSignature('b')
  expect(await loadSignatures()).toEqual({ old: 'Old' })
  // An array is an object too, so it needs its own check.
  await db.prefs.put({ key: 'signatures', value: ['no', 'record'] })
  expect(await loadSignatures()).toEqual({})
})
