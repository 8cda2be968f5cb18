/*
 * Drives `AgentToolRelay` with fake pages and fake timers through the ways in which a lookup can
 * end. Each test gets a fresh relay, and afterwards no timer may be left, so a path that settles a
 * lookup without clearing its timer fails even if the answer was right.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { AgentToolRelay } from './tool-relay.ts'

const DONE = { ok: true, label: 'Done', result: { mailboxes: [] } } as const
const pageOf = (id: number) => ({ id, send: vi.fn(), isDestroyed: () => false })
/**
 * The request is the second argument of `send`; its id is random, so it has to be read from the
 * call.
 */
const lastAsked = (page: ReturnType<typeof pageOf>): string => page.send.mock.lastCall?.[1].requestId
/**
 * The async form also lets promise callbacks run, which `run` needs because it awaits a page
 * before it sends.
 */
const pass = vi.advanceTimersByTimeAsync

let relay: AgentToolRelay
beforeEach(() => {
  vi.useFakeTimers()
  relay = new AgentToolRelay()
})
afterEach(() => {
  expect(vi.getTimerCount()).toBe(0)
  vi.useRealTimers()
})

test('without a page a lookup ends after 15 seconds', async () => {
  const lookup = relay.run('list_todos', {})
  await pass(15_000)
  expect(await lookup).toEqual({ ok: false, error: 'Pelliwick isn’t open. Open the Pelliwick app, then try again.' })
})

test('a page that comes late has its full time, and only its own first answer counts', async () => {
  const [page, other] = [pageOf(1), pageOf(2)]
  const lookup = relay.run('list_todos', {})
  // 14 of the 15 seconds for a page, then 19 of the 20 for an answer: 33 in all, which works only
  // if the second clock starts when the page has come.
  await pass(14_000)
  relay.serve(page)
  await pass(19_000)
  // Another page that comes and goes must not end a lookup that was sent to the first.
  relay.serve(other)
  relay.stop(other)
  relay.answer(other, lastAsked(page), { ok: false, error: 'Foreign.' })
  relay.answer(page, lastAsked(page), DONE)
  relay.answer(page, lastAsked(page), { ok: false, error: 'Second.' })
  expect(await lookup).toBe(DONE)
})

test.each<[string, (page: ReturnType<typeof pageOf>) => unknown]>([
  ['Pelliwick took too long to answer. Try again, or narrow the search.', () => pass(20_000)],
  ['Pelliwick reloaded before it answered. Try again.', (page) => relay.serve(page)],
  ['Pelliwick’s window closed before it answered. Open Pelliwick and try again.', (page) => relay.stop(page)]
])('%s', async (error, happen) => {
  const page = pageOf(1)
  relay.serve(page)
  const lookup = relay.run('list_todos', {})
  // Lets `run` pass its await, so that the request is out before the event happens.
  await pass(0)
  await happen(page)
  // Too late in each case: the error given before must stand.
  relay.answer(page, lastAsked(page), DONE)
  expect(await lookup).toEqual({ ok: false, error })
})

test('a page that can’t be reached ends the lookup at once', async () => {
  const page = pageOf(1)
  page.send.mockImplementation(() => {
    throw new Error('Render frame was disposed')
  })
  relay.serve(page)
  expect(await relay.run('list_todos', {})).toEqual({
    ok: false,
    error: 'Pelliwick’s window could not be reached. Try again.'
  })
})
