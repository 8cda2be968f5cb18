/*
 * Runs the pool against real worker threads to check that each read gets its own outcome, whatever
 * happens to its neighbours. One test uses the parser proper; the others start scripted workers
 * that echo, hang, die or never report ready. So deadlines, replaced threads and the room kept for
 * small mail can be provoked on demand, within seconds.
 */
import { Worker } from 'node:worker_threads'
import { expect, test } from 'vitest'
import { isUserFacingError } from '../../../shared/user-facing-error.ts'
import { ParserPool } from './parser-pool.ts'
import { UnreadableMessage } from './parser-thread.ts'

const mail = (text: string) => Buffer.from(`Subject: Hello\r\n\r\n${text}`)

/** Answers with the source itself, unless that tells it to hang or to die. */
const moody = () =>
  new Worker(
    `const { parentPort } = require('node:worker_threads')
    parentPort.on('message', ({ source }) => {
      const result = Buffer.from(source).toString().trim()
      while (result === 'hang');
      if (result === 'die') throw new Error('out of memory')
      parentPort.postMessage({ type: 'read', result })
    })
    parentPort.postMessage({ type: 'ready' })`,
    { eval: true }
  )

test('each message gets its own answer, and a sentence for the user stays one', async () => {
  const pool = new ParserPool({ threads: 2 })
  const texts = Array.from({ length: 40 }, (_, index) => `Text ${index}`)
  expect(await Promise.all(texts.map((text) => pool.read('text', mail(text))))).toEqual(texts)
  await expect(pool.read('attachment', mail('none'), 'gone')).rejects.toSatisfy(isUserFacingError)
})

test.each(['hang', 'die'])('a message that makes its thread %s fails alone', async (mood) => {
  const pool = new ParserPool({ threads: 1, deadlineMs: 3000, start: moody })
  // With one thread, all three queue on the same worker. When the second ends it, 'after' is still
  // untouched, so the pool puts it back and starts another worker for it.
  const outcomes = await Promise.allSettled(
    ['before', mood, 'after'].map((text) => pool.read('text', Buffer.from(text)))
  )
  expect(outcomes).toEqual([
    { status: 'fulfilled', value: 'before' },
    { status: 'rejected', reason: expect.any(UnreadableMessage) },
    { status: 'fulfilled', value: 'after' }
  ])
})

test('usual mail passes large messages that hang, however many', async () => {
  const pool = new ParserPool({ threads: 2, deadlineMs: 3000, start: moody })
  // Padding to 1,000,000 bytes exceeds the 262,144 that count as small, and the worker trims it
  // off again. Of two threads only one takes large mail, so the second hang waits while the usual
  // message gets the other thread.
  const large = [1, 2].map(() => pool.read('text', Buffer.from('hang'.padEnd(1e6))).catch(() => 'given up'))
  expect(await Promise.race([...large, pool.read('text', Buffer.from('usual'))])).toBe('usual')
  await Promise.all(large)
})

test('a thread that cannot start blames no message', async () => {
  // This worker throws before it reports ready, so its jobs fail with a plain error.
  const pool = new ParserPool({ start: () => new Worker('throw new Error("no code")', { eval: true }) })
  const error: unknown = await pool.read('text', mail('fine')).catch((failure: unknown) => failure)
  expect(error).toEqual(new Error('The mail parser did not start: no code'))
  expect(error).not.toBeInstanceOf(UnreadableMessage)
})
