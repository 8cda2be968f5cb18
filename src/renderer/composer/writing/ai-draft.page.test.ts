/*
 * Runs AI drafting from request to finished body against the demo bridge, with the real compose
 * store and database. Each test starts with a fresh draft and a signed-in user, starts a run
 * through `startAiDraft` or drives the run functions directly, and then reads the draft's text
 * from the store. Spies on the bridge stand in where a test needs a refusal or a cancel without
 * effect.
 */
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { createDemoBridge } from '../../demo/demo-bridge.ts'
import { DEMO_ACCOUNTS, DEMO_ORGANIZER } from '../../demo/people.ts'
import { useApp } from '../../state/app.ts'
import { getBridge, provideDemoBridge } from '../../state/bridge.ts'
import { useUi } from '../../state/ui.ts'
import { db } from '../../store/database.ts'
import { putMessages } from '../../store/messages.ts'
import { clearDatabase } from '../../testing/clear-database.ts'
import { makeMessage } from '../../testing/make-message.ts'
import { createBodyEditor } from '../body-editor.ts'
import { useCompose } from '../compose-store.ts'
import { createDraft, createReply } from '../create-draft.ts'
import { openDraft } from '../open-composer.ts'
import { saveSignature } from '../signatures.ts'
import { listenForDraftEvents, startAiDraft } from './ai-draft.ts'
import { beginAiRun, endAiRun, finishAiRun, growAiRun } from './ai-run.ts'

// Has to come before the first `getBridge()`, which the listener and the spies rely on.
provideDemoBridge(createDemoBridge)
const ACCOUNT = 'demo-gmail'
const compose = () => useCompose.getState()
/**
 * Waits for the run itself to end, since the promise of `startAiDraft` may settle earlier.
 */
const finished = () => expect.poll(() => compose().ai.status, { timeout: 20_000 }).toBe('idle')

beforeEach(() => {
  useApp.getState().setAccounts(DEMO_ACCOUNTS)
  useApp.getState().setAi({ signedIn: true, email: 'mara@mail.test', plan: 'free', quota: null })
  openDraft(createDraft(ACCOUNT))
  // Vitest calls a function returned from `beforeEach` as clean-up after the test, so no listener
  // is left for the next one.
  return listenForDraftEvents()
})
afterEach(() => {
  vi.restoreAllMocks()
  vi.useRealTimers()
})

// The second row stores nothing in the emptied database, so there the answer can't come from a
// stored copy of the mail.
test.for([
  ['stored', putMessages],
  ['on its way to another folder', async () => {}]
] as const)('an empty reply is written from a mail that is %s', async ([, store]) => {
  const mail = makeMessage({ accountId: ACCOUNT, from: DEMO_ORGANIZER })
  await clearDatabase()
  await store(db, [mail])
  openDraft(createReply(ACCOUNT, mail, { accounts: DEMO_ACCOUNTS, all: false }))
  await startAiDraft('')
  await finished()
  expect(compose().draft).toMatchObject({
    text: expect.stringMatching(/^Hi Priya,.*Tuesday.*\nMara$/s),
    aiAssisted: true
  })
})

test('without an instruction a text is improved, and a signature stays below what is written', async () => {
  const start = vi.spyOn(getBridge().ai, 'startDraft')
  await saveSignature(ACCOUNT, 'Mara Lind\nLind & Sons')
  // The second body is only the signature, spaced differently from the saved one. It must still
  // count as empty, which gives `new` and not `rewrite`.
  for (const [html, text] of [
    ['<p>My text.</p>', 'My text.'],
    ['<p></p><p>Mara  Lind</p><p>Lind &amp; Sons</p>', 'Mara  Lind\n\nLind & Sons']
  ] as const) {
    compose().setBody(html, text)
    await startAiDraft('')
    await finished()
  }
  expect(start.mock.calls).toMatchObject([[{ mode: 'rewrite', currentDraft: 'My text.' }], [{ mode: 'new' }]])
  // `toMatchObject` ignores extra keys, so the absence of this one needs its own check.
  expect(start.mock.lastCall?.[0]).not.toHaveProperty('currentDraft')
  expect(compose().draft?.text).toMatch(/^Hi there,.*\nMara\n\nMara Lind\nLind & Sons$/s)
})

test('what still comes for a draft that was left doesn’t reach the next', async () => {
  // With the cancel doing nothing, the first run may go on sending pieces while the second is
  // written.
  vi.spyOn(getBridge().ai, 'cancelDraft').mockResolvedValue()
  await startAiDraft('one')
  openDraft(createDraft(ACCOUNT))
  const texts: string[] = []
  onTestFinished(useCompose.subscribe(({ draft }) => texts.push(draft?.text ?? '')))
  await startAiDraft('two, and longer')
  await finished()
  expect(compose().draft?.text).toBe('Hi there,\n\nThanks for your note. Two, and longer.\n\nBest,\nMara')
  // Every text seen on the way must be a beginning of the final one. A single piece of the first
  // run in between would break that.
  expect(texts.filter((text) => !compose().draft?.text.startsWith(text))).toEqual([])
})

test('a sign-in starts nothing in another draft', async () => {
  useApp.getState().setAi({ signedIn: false })
  const onStart = vi.fn()
  await startAiDraft('hello', { onStart })
  openDraft(createDraft(ACCOUNT))
  useApp.getState().setAi({ signedIn: true, email: 'mara@mail.test', plan: 'free', quota: null })
  expect(useUi.getState().aiSignIn).not.toBeNull()
  // Completes the sign-in that was asked for in the first draft, now that another one is open.
  useUi.getState().aiSignIn?.then?.()
  expect(onStart).not.toHaveBeenCalled()
})

test('a request that is refused gives the body back to the user', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  vi.spyOn(getBridge().ai, 'startDraft').mockRejectedValue(new Error('Too long.'))
  compose().setBody('<p>Mine</p>', 'Mine')
  await startAiDraft('more')
  await expect.poll(() => compose().ai).toMatchObject({ status: 'error', error: 'Too long.' })
  expect(compose().draft?.text).toBe('Mine')
  expect(useUi.getState().toasts.at(-1)?.message).toBe('Too long.')
})

// The first piece is drawn at once, while `b` and `c` wait for the timer. After the pause `d` is
// again drawn at once, but `e` is still waiting when the run ends and is dropped.
test('pieces that follow closely are drawn together, and none after the end', () => {
  vi.useFakeTimers()
  beginAiRun('run')
  for (const piece of 'abc') growAiRun(piece)
  expect(compose().draft?.text).toBe('a')
  vi.advanceTimersByTime(50)
  expect(compose().draft?.text).toBe('abc')
  for (const piece of 'de') growAiRun(piece)
  endAiRun()
  vi.advanceTimersByTime(50)
  expect(compose().draft?.text).toBe('abcd')
})

test('an editor that comes in the middle of a run can undo all of it', () => {
  compose().setBody('<p>Mine</p>', 'Mine')
  beginAiRun('run')
  growAiRun('Half')
  // This editor is made when the body already says `Half`, yet one undo has to lead back to
  // `Mine`, the text from before the run.
  const editor = createBodyEditor(document.createElement('div'), () => {})
  onTestFinished(() => editor.destroy())
  finishAiRun('Whole')
  editor.commands.undo()
  expect(compose().draft?.text).toBe('Mine')
})
