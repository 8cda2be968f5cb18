/*
 * Runs the reader's requests against the demo bridge and looks at the edit, the toasts and the
 * settings that they leave behind. Covered are the length limits, the way to the settings without
 * AI access, and the secrets that are replaced before text goes out.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { createDemoBridge } from '../demo/demo-bridge.ts'
import { useApp } from '../state/app.ts'
import { getBridge, provideDemoBridge } from '../state/bridge.ts'
import { useUi } from '../state/ui.ts'
import { readerSelection, useReaderSelection } from './selection-edits.ts'

// Has to stand before the tests, as `start` gets its AI from the bridge.
provideDemoBridge(createDemoBridge)
/**
 * Reads the store anew at each call, since every change puts another object in place of the edit.
 */
const edit = () => useReaderSelection.getState().edit

// The stores outlive a test. Without a signed-in account, requests would end at the settings, and
// an old toast would be taken for the new refusal.
beforeEach(() => {
  useApp.getState().setAi({ signedIn: true, email: 'mara@mail.test', plan: 'free', quota: null })
  useUi.setState({ toasts: [] })
  readerSelection.discard()
})

test.each([
  [{ action: 'polish' }, 6000, '[Polished] x', 'Select up to 6,000 characters to use AI on them.'],
  [{ action: 'custom', instruction: ' calm ' }, 6000, '[Rewritten: calm] x', 'Select up to 6,000'],
  [{ action: 'translate', language: 'German' }, 6000, '[German] x', 'Select up to 6,000'],
  [{ action: 'explain', language: 'French' }, 3000, '[Explained in French] x', 'Select up to 3,000']
] as const)('%j takes %i characters and no more', async (request, max, result, refusal) => {
  // One character too many: the request is refused before an edit exists.
  await readerSelection.start({ text: 'x'.repeat(max + 1) }, request)
  expect(edit()).toBeNull()
  expect(useUi.getState().toasts[0]?.message).toContain(refusal)
  // The space and the line break don't count: 6,002 characters come in, and the 6,000 left after
  // trimming are just allowed.
  await readerSelection.start({ text: ` ${'x'.repeat(max)}\n` }, request)
  expect(edit()).toMatchObject({ status: 'done', result: expect.stringContaining(result) })
})

test('without AI the settings open instead', async () => {
  useApp.getState().setAi({ signedIn: false })
  await readerSelection.start({ text: 'x' }, { action: 'polish' })
  expect(edit()).toBeNull()
  expect(useUi.getState().settings.open).toBe(true)
})

test.each([
  ['483920', 'Your login code is 483920.', '⟦S1⟧'],
  ['is hunter22 now', 'Your password is hunter22 now.', 'is ⟦S1⟧ now'],
  ['4111 1111', 'Card 4111 1111 1111 1111 was charged.', '⟦S1⟧'],
  ['login', 'Your login code is 483920.', 'login']
])('%s, selected in “%s”, goes out as %s', async (text, context, sent) => {
  // The spy still calls the demo bridge, so the answer can be checked as well.
  const explain = vi.spyOn(getBridge().ai, 'explain')
  await readerSelection.start({ text, context }, { action: 'explain', language: 'French' })
  // The placeholder is only what the AI gets to see; the result has the selected words back in its
  // place.
  expect(explain.mock.lastCall?.[0].text).toBe(sent)
  expect(edit()).toMatchObject({ result: `[Explained in French] ${text}` })
})
