/*
 * Checks that a shared live query outlives a failed read.
 */
import { expect, onTestFinished, test, vi } from 'vitest'
import { sharedLiveQuery } from './use-live-query.ts'

test('a query that fails, as on a full disk, is asked until it has an answer', async () => {
  const log = vi.spyOn(console, 'error').mockImplementation(() => {})
  onTestFinished(() => log.mockRestore())
  const read = vi.fn().mockRejectedValueOnce(new DOMException('', 'AbortError')).mockResolvedValue('a mail')
  const { subscribe, getSnapshot } = sharedLiveQuery(() => read())
  // Subscribing is what starts the query. The function it returns ends the query, and any retry,
  // after the test.
  onTestFinished(subscribe(() => {}))
  await expect.poll(getSnapshot).toBe('a mail')
})
