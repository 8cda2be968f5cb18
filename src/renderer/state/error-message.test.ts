import { Dexie } from 'dexie'
import { expect, test, vi } from 'vitest'
import { explainError } from './error-message.ts'

const GIGABYTE = 1024 ** 3
const left = vi.fn<() => Promise<number>>()
vi.stubGlobal('pelliwick', { system: { freeSpace: left } })

const aborted = (reason?: DOMException) => new Dexie.AbortError(reason as never)

test.each([
  ['a large value', aborted(new DOMException('Failed to write blobs (IOError)', 'DataError')), GIGABYTE, true],
  ['a small one', aborted(new DOMException('IO error: FILE_ERROR_NO_SPACE', 'UnknownError')), GIGABYTE, true],
  ['no reason and no room', aborted(), 1000, true],
  ['several writes, no reason and no room', new Dexie.BulkError('1 of 1 operations failed', [aborted()]), 1000, true],
  ['no reason and room', aborted(), GIGABYTE, false]
])('a full disk is told as such: %s', async (_case, error, freeSpace, isFull) => {
  left.mockResolvedValue(freeSpace)
  const { resolve: tell, promise: told } = Promise.withResolvers<string>()
  explainError(error, 'Sync failed.', tell)
  expect(await told).toBe(isFull ? 'The disk is full. Free some space; until then nothing is saved.' : 'Sync failed.')
})
