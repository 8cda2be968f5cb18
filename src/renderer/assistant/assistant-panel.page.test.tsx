/*
 * Draws the real panel in a browser and checks what the user sees while questions are asked,
 * stopped, retried and answered. The bridge is the demo one, and its `startAssistant` is replaced,
 * so no answer comes by itself. Instead the tests play the other side: they pass events to
 * `handleAssistantEvent` under the current run's id, or put finished turns straight into the
 * store.
 */
import { Dexie } from 'dexie'
import { createRoot } from 'react-dom/client'
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import '../kit/theme.css'
import type { AiAccount } from '../../bridge/ai-account.ts'
import { createDemoBridge } from '../demo/demo-bridge.ts'
import { useApp } from '../state/app.ts'
import { getBridge, provideDemoBridge } from '../state/bridge.ts'
import { db } from '../store/database.ts'
import { putMessages } from '../store/messages.ts'
import { makeMessage } from '../testing/make-message.ts'
import { askQuestion, handleAssistantEvent, stopAssistant } from './ask.ts'
import { AssistantPanel } from './assistant-panel.tsx'
import { useAssistant } from './assistant-store.ts'
import { addTurn, addUserTurn, emptyChat, withRefs } from './chat.ts'
import { attachMail, startChat } from './chats.ts'

provideDemoBridge(createDemoBridge)

beforeEach(() => {
  // The store outlives a test, so it goes back to its first state before the panel is drawn.
  useAssistant.setState(useAssistant.getInitialState())
  // Resolves at once and sends no event: a run stays on until a test ends it.
  vi.spyOn(getBridge().ai, 'startAssistant').mockResolvedValue()
  useApp.setState({ ai: { signedIn: true, quota: null } as AiAccount })
  const frame = document.body.appendChild(document.createElement('div'))
  // The fixed height makes the timeline overflow, without which there would be nothing to scroll.
  frame.className = 'flex h-[500px] w-[700px]'
  const root = createRoot(frame)
  onTestFinished(() => root.unmount())
  root.render(<AssistantPanel />)
})
afterEach(() => vi.restoreAllMocks())

test('the view follows an answer until the user scrolls up, and again from their next question', async () => {
  await expect.element(page.getByRole('log')).toBeVisible()
  const area = () => page.getByRole('log').element().parentElement as HTMLElement
  // Zero when the view is at the very end. The tests accept anything below 1, as scroll positions
  // can be fractions of a pixel.
  const distanceToEnd = () => area().scrollHeight - area().scrollTop - area().clientHeight
  const stream = async (lastWord: string) => {
    const requestId = useAssistant.getState().run?.requestId ?? ''
    // Forty lines are more than the 500 pixel frame holds, so each delta moves the end out of view
    // unless the view follows.
    handleAssistantEvent({ requestId, type: 'delta', text: `${'\nMore.'.repeat(40)}\n${lastWord}` })
    await expect.element(page.getByText(lastWord)).toBeInTheDocument()
  }

  askQuestion('Well?')
  await stream('First')
  expect(distanceToEnd()).toBeLessThan(1)

  area().scrollTop = 100
  // The browser reports a scroll with the next frame. Without this wait, the delta could arrive
  // before the panel knows that the user has scrolled up.
  await new Promise(requestAnimationFrame)
  await stream('Second')
  expect(area().scrollTop).toBe(100)

  // A question is refused while a run is on, so the first has to end before the second can start.
  stopAssistant()
  askQuestion('And?')
  await expect.poll(distanceToEnd).toBeLessThan(1)
  // Six more lines make the message box taller and the timeline shorter. The end must stay in view
  // then, too.
  await page.getByRole('textbox').fill('A long\n'.repeat(6))
  await expect.poll(distanceToEnd).toBeLessThan(1)
})

// Goes through three ways to end without a full answer: stopped before any text, failed after
// some, and failed again before any. The button to try again must be there after each.
test('a question that got no answer can be asked again, and one that broke off keeps what came', async () => {
  const retry = page.getByRole('button', { name: 'Try again' })
  const event = (type: 'delta' | 'done', text: string) =>
    handleAssistantEvent({ requestId: useAssistant.getState().run?.requestId ?? '', type, text })
  askQuestion('Well?')
  stopAssistant()
  await retry.click()
  event('delta', 'Half an answer')
  handleAssistantEvent({ requestId: useAssistant.getState().run?.requestId ?? '', type: 'error', message: 'Cut.' })
  await expect.element(page.getByText('Half an answer')).toBeVisible()

  await retry.click()
  // The half answer is still on the page but isn't sent: the request holds the question alone.
  expect(vi.mocked(getBridge().ai.startAssistant).mock.lastCall?.[0].turns).toHaveLength(1)
  handleAssistantEvent({ requestId: useAssistant.getState().run?.requestId ?? '', type: 'error', message: 'Cut.' })
  // The second try failed before its first word, so it has nothing to put in the place of the half
  // answer.
  await expect.element(page.getByText('Half an answer')).toBeVisible()
  await retry.click()
  event('done', 'All of it')
  await expect.element(page.getByText('All of it')).toBeVisible()
  // The full answer has replaced the broken one instead of following it.
  expect(useAssistant.getState().chat.turns.map(({ role }) => role)).toEqual(['user', 'assistant'])
  expect(retry.elements()).toEqual([])
})

test.each([
  ['attached', attachMail],
  ['taken into a new chat', startChat]
])('a question waits for the mail that is just being %s, and goes once', async (_, choose) => {
  const mail = makeMessage({ uid: 1 })
  await putMessages(db, [mail])
  // Holds back a read that choosing the mail depends on, so that the test decides when the mail is
  // ready.
  const disk = Promise.withResolvers<undefined>()
  vi.spyOn(db.insights, 'get').mockReturnValue(Dexie.Promise.resolve(disk.promise))
  // Not awaited yet: the question has to be typed and sent while the choice is still under way.
  const chosen = choose(mail.id)
  await page.getByRole('textbox').fill('Draft a reply')
  // Two presses before the mail is there must still send one question, with the mail attached to
  // it.
  await userEvent.keyboard('{Enter}{Enter}')
  disk.resolve(undefined)
  await chosen
  await expect.element(page.getByRole('textbox')).toHaveValue('')
  expect(useAssistant.getState()).toMatchObject({
    pending: [],
    chat: { turns: [{ text: 'Draft a reply', attachments: [{ mailId: mail.id }] }] }
  })
})

// The note names the subjects of mails that a lookup before the draft has read, even though this
// draft is not a reply to any of them.
test('a new email, too, says that other mail was read for it', async () => {
  const asked = addUserTurn(emptyChat('chat', 0), { id: 'question', at: 1, text: 'Ask the bank' }, [])
  const { chat, refs } = withRefs(asked, [{ mailId: 'a', subject: 'Salary', from: { email: 'ann@x.test' }, date: 0 }])
  const lookup = { id: 'lookup', at: 2, role: 'tool', name: 'read_mail', label: '', result: '', refs } as const
  const text = '<draft>To: bank@x.test\nSubject: Hello\n\nHi</draft>'
  // Set directly and not committed, so this chat isn't written to the database.
  useAssistant.setState({ chat: addTurn(addTurn(chat, lookup), { id: 'answer', at: 3, role: 'assistant', text }) })
  await expect.element(page.getByText('Written after reading other emails (“Salary”).')).toBeVisible()
})

test('a reply’s draft names whom the mail wants answered, not its sender', async () => {
  // Sender and reply address differ, so the draft's recipient shows which of the two was taken.
  // The draft itself has no `To` line.
  const mail = makeMessage({ uid: 1, from: { name: 'Ann', email: 'ann@x.test' }, replyTo: [{ email: 'desk@y.test' }] })
  await putMessages(db, [mail])
  await attachMail(mail.id)
  askQuestion('Draft a reply')
  const { chat } = useAssistant.getState()
  const text = `<draft>Subject: Re: ${mail.subject}\n\nHi</draft>`
  // `askQuestion` has started a run that gets no event here; clearing it makes the answer a
  // finished one.
  useAssistant.setState({ chat: addTurn(chat, { id: 'answer', at: Date.now(), role: 'assistant', text }), run: null })
  await expect.element(page.getByRole('region', { name: 'Draft' }).getByText('desk@y.test')).toBeVisible()
})
