import type { ReactNode } from 'react'
import { createRoot, type Root } from 'react-dom/client'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { page } from 'vitest/browser'
import '../kit/theme.css'
import type { AttachmentResult } from '../../bridge/mail.ts'
import type { Insight } from '../../shared/insight.ts'
import type { CalendarInvite } from '../../shared/mail-message.ts'
import { createDemoBridge } from '../demo/demo-bridge.ts'
import { SummaryLinks } from '../mail-actions/summary-links.tsx'
import { useApp } from '../state/app.ts'
import { getBridge, provideDemoBridge } from '../state/bridge.ts'
import { useUi } from '../state/ui.ts'
import { db } from '../store/database.ts'
import { putMessages } from '../store/messages.ts'
import type { Todo } from '../store/todo.ts'
import { clearDatabase } from '../testing/clear-database.ts'
import { makeMessage } from '../testing/make-message.ts'
import { AttachmentList } from './attachment-list.tsx'
import { CodeCard } from './code-card.tsx'
import { InviteCard } from './invite-card.tsx'
import { MailSummary } from './mail-summary.tsx'
import { MailTodos } from './mail-todos.tsx'

const button = (name: string | RegExp) => page.getByRole('button', { name, exact: true })

let root: Root
beforeEach(async () => {
  provideDemoBridge(createDemoBridge)
  await clearDatabase()
  root = createRoot(document.body.appendChild(document.createElement('div')))
})
afterEach(() => {
  root.unmount()
  document.body.replaceChildren()
  vi.restoreAllMocks()
  useUi.setState(useUi.getInitialState())
  useApp.setState(useApp.getInitialState())
})
const show = (card: ReactNode) => root.render(card)

test('a code is copied by its button, and by selecting it, without the gaps between its tiles', async () => {
  const write = vi.spyOn(navigator.clipboard, 'writeText').mockResolvedValue()
  show(<CodeCard message={makeMessage({ subject: 'Your login code is 482-915' })} />)
  await button('Copy code 482-915').click()
  expect(write).toHaveBeenCalledWith('482-915')
  await expect.element(button('Code copied')).toBeVisible()
  await expect.element(button('Copy code 482-915')).toBeVisible()

  const tiles = page.getByRole('img', { name: '482-915' }).element()
  getSelection()?.selectAllChildren(tiles)
  const clipboardData = new DataTransfer()
  tiles.dispatchEvent(new ClipboardEvent('copy', { clipboardData, bubbles: true, cancelable: true }))
  expect(clipboardData.getData('text/plain')).toBe('482-915')
})

test('one file of a message is fetched at a time', async () => {
  const answer = Promise.withResolvers<AttachmentResult>()
  vi.spyOn(getBridge().mail, 'openAttachment').mockReturnValue(answer.promise)
  const file = { contentType: 'application/pdf', size: 1, inline: false }
  const picture = { id: 'p', filename: 'p.png', contentType: 'IMAGE/png', size: 1, inline: true, cid: 'p' }
  const attachments = [{ ...file, id: '1', filename: 'a.pdf' }, { ...file, id: '2', filename: 'b.pdf' }, picture]
  show(<AttachmentList message={makeMessage({ attachments })} />)
  await page.getByTitle('Preview a.pdf').click()
  for (const each of page.getByRole('button').elements()) expect(each).toBeDisabled()
  answer.resolve({ status: 'previewed' })
  await expect.element(button('Save b.pdf')).toBeEnabled()
  expect(page.getByRole('button').elements()).toHaveLength(4)
})

test('a summary is offered for the chosen mail, shows its links, and is kept when a new one fails', async () => {
  const message = makeMessage({ html: '<a href="https://shop.test/pay">Pay now</a>' })
  await putMessages(db, [message])
  const insight: Insight = {
    ...{ mailId: message.id, language: 'en', isSpam: false, category: 'important', labels: [], generatedAt: 1 },
    ...{ source: 'claude', summary: ['Pay [https://shop.test/pay] or [https://evil.test/pay] today.'], links: [] }
  }
  const digest = vi.spyOn(getBridge().ai, 'digest').mockResolvedValue({ insight, todos: [] })
  show(<MailSummary message={message} insight={null} focus />)
  await button('Summarize the email').click()
  await expect.poll(() => db.insights.count()).toBe(1)

  const opened = vi.spyOn(getBridge().system, 'openExternal').mockResolvedValue()
  show(<MailSummary message={message} insight={insight} focus={false} />)
  await expect.element(page.getByRole('listitem')).toHaveTextContent('Pay or today.')
  await page.getByRole('link').click()
  expect(opened.mock.calls).toEqual([['https://shop.test/pay']])

  await button('Regenerate').click()
  expect(useUi.getState().settings.open).toBe(true)
  useApp.getState().setAi({ signedIn: true, email: 'me@example.org', plan: 'free', quota: null })
  digest.mockResolvedValue({ insight: { ...insight, source: 'heuristic' }, todos: [] })
  await button('Regenerate').click()
  await expect.poll(() => useUi.getState().toasts.at(-1)?.message).toMatch(/so the summary was kept\.$/)
  expect((await db.insights.get(message.id))?.source).toBe('claude')
})

test('a link that a card takes from the mail tells where it really leads', async () => {
  const url = 'https://bank.example:login@evil.test/pay'
  show(<SummaryLinks links={[{ url, label: 'Your bank' }]} />)
  await expect.element(page.getByRole('link')).toHaveAttribute('title', 'https://evil.test/pay')

  const calendar = { method: 'PUBLISH', title: 'Call', start: 0, end: 1, attendees: [], meetingUrl: url }
  show(
    <InviteCard
      message={makeMessage({
        calendar: { ...calendar, uid: 'call', allDay: false, sequence: 0, status: 'needs-action' }
      })}
    />
  )
  await expect.element(button('Join meeting')).toHaveAttribute('title', 'https://evil.test/pay')
})

test('an open invitation tells of a later mail that moves or cancels its meeting, and leads there', async () => {
  const calendar: CalendarInvite = {
    ...{ uid: 'tea', title: 'Tea', start: 0, end: 3_600_000, allDay: false },
    ...{ method: 'REQUEST', sequence: 0, status: 'needs-action' }
  }
  const invitation = makeMessage({ calendar })
  const receive = (uid: number, news: Partial<CalendarInvite>) =>
    putMessages(db, [makeMessage({ uid, date: invitation.date + uid, calendar: { ...calendar, ...news } })])
  await putMessages(db, [invitation])
  await receive(2, { title: 'Tea and cake' })
  await receive(3, { method: 'REPLY', start: 1, sequence: 9 })
  await receive(4, { uid: 'coffee', method: 'CANCEL', sequence: 9 })
  show(<InviteCard message={invitation} />)
  await expect.element(button('Yes')).toBeVisible()
  expect(page.getByText('A later email').elements()).toEqual([])

  await receive(5, { start: 7_200_000, end: 10_800_000, sequence: 1 })
  await expect.element(button(/^A later email moves this meeting to /)).toBeVisible()
  await receive(6, { method: 'CANCEL', sequence: 2 })
  await button('A later email cancels this meeting.').click()
  expect(useUi.getState().selectedMailId).toBe(makeMessage({ uid: 6 }).id)
})

test('a suggestion that can’t be saved can be chosen again', async () => {
  const todo: Todo = {
    ...{
      id: 'a',
      title: 'Answer Ann',
      priority: 'high',
      done: false,
      suggestedDone: false,
      createdAt: 1,
      updatedAt: 1
    },
    ...{ source: 'ai', status: 'suggested' }
  }
  await db.todos.add(todo)
  show(<MailTodos todos={[todo, { ...todo, id: 'b', status: 'ignored' }]} />)
  vi.spyOn(console, 'error').mockReturnValue()
  const failing = vi.spyOn(db.todos, 'where').mockImplementationOnce(() => {
    throw new Error('The disk is full.')
  })
  await button('Add to schedule').click()
  await expect.poll(() => failing.mock.calls.length).toBe(1)
  expect(useUi.getState().toasts[0]?.message).toBe('Could not save your choice. Please try again.')
  await button('Add to schedule').click()
  await expect.poll(async () => (await db.todos.get('a'))?.status).toBe('accepted')
})
