import { beforeEach, expect, test, vi } from 'vitest'
import type { MailAccount } from '../../shared/mail-account.ts'
import type { CalendarInvite } from '../../shared/mail-message.ts'
import { createDemoBridge } from '../demo/demo-bridge.ts'
import { addTodo } from '../insights/todos.ts'
import { useApp } from '../state/app.ts'
import { getBridge, provideDemoBridge } from '../state/bridge.ts'
import { useUi } from '../state/ui.ts'
import { db } from '../store/database.ts'
import { detachMessages } from '../store/held-moves.ts'
import { putMessages } from '../store/messages.ts'
import { clearDatabase } from '../testing/clear-database.ts'
import { makeMessage } from '../testing/make-message.ts'
import { confirmOrganizer, respondToInvite } from './respond-to-invite.ts'

const calendar: CalendarInvite = {
  uid: 'event',
  title: 'Tea',
  start: 0,
  end: 3_600_000,
  allDay: false,
  organizer: { name: 'Ann Lee', email: 'ann@example.org' },
  method: 'REQUEST',
  sequence: 0,
  status: 'needs-action'
}
const mail = makeMessage({ calendar })
const account = { id: mail.accountId, displayName: 'Me', email: 'me@example.org' } as MailAccount

beforeEach(async () => {
  provideDemoBridge(createDemoBridge)
  vi.restoreAllMocks()
  useApp.getState().setAccounts([account])
  useUi.setState({ toasts: [] })
  await clearDatabase()
  await putMessages(db, [mail])
})

const toasts = () => useUi.getState().toasts.map(({ message }) => message)
const stored = () => db.messages.get(mail.id)

test('an answer goes out with the invitation as it was, and is stored only then', async () => {
  const send = vi.spyOn(getBridge().mail, 'respondToInvite').mockImplementation(async () => {
    expect((await stored())?.calendar?.status).toBe('needs-action')
  })
  const todo = {
    mailId: mail.id,
    source: 'ai',
    priority: 'low',
    done: false,
    suggestedDone: false,
    createdAt: 0,
    updatedAt: 0
  } as const
  await db.todos.bulkPut([
    { ...todo, id: 'asks', title: 'RSVP to tea' },
    { ...todo, id: 'asks in Spanish', title: 'Aceptar la invitación' },
    { ...todo, id: 'other', title: 'Read the confirmation' }
  ])
  await respondToInvite(mail, 'accepted')
  expect(send.mock.calls[0]?.[0]).toMatchObject({ invite: calendar, attendee: { name: 'Me', email: 'me@example.org' } })
  expect(toasts()).toEqual(['Accepted · Ann notified'])
  expect((await stored())?.calendar?.status).toBe('accepted')
  expect((await db.todos.toArray()).map(({ id, suggestedDone }) => [id, suggestedDone])).toEqual([
    ['asks', true],
    ['asks in Spanish', true],
    ['other', false]
  ])
})

test.each(['accepted', 'declined'] as const)('%s, it no longer suggests to plan the answer', async (status) => {
  vi.spyOn(getBridge().mail, 'respondToInvite').mockResolvedValue()
  const own = await addTodo({ title: 'Accept the tea', mail })
  const suggestion = { ...own, source: 'ai', status: 'suggested' } as const
  await db.todos.bulkPut([suggestion, { ...suggestion, id: 'other', title: 'Bring cake' }])
  await respondToInvite(mail, status)
  expect((await db.todos.toArray()).map(({ title, status }) => [title, status]).sort()).toEqual([
    ['Accept the tea', 'ignored'],
    ['Bring cake', 'suggested']
  ])
})

test('an invitation that was forwarded between the user’s mailboxes is answered from the invited one', async () => {
  const invited = { id: 'work', displayName: 'Me at work', email: 'me@work.example' } as MailAccount
  useApp.getState().setAccounts([account, invited])
  const send = vi.spyOn(getBridge().mail, 'respondToInvite').mockResolvedValue()
  await respondToInvite({ ...mail, to: [invited], gmailThreadId: 'thread' }, 'accepted')
  const { accountId, attendee, gmailThreadId } = send.mock.calls[0]?.[0] ?? {}
  expect([accountId, attendee?.email, gmailThreadId]).toEqual(['work', 'me@work.example', undefined])

  // Two people may have their mailboxes here, and each answers for themselves.
  await respondToInvite({ ...mail, to: [invited], cc: [account] }, 'accepted')
  expect(send.mock.lastCall?.[0].accountId).toBe(account.id)
})

test('one that can’t be sent leaves the invitation as it was', async () => {
  vi.spyOn(getBridge().mail, 'respondToInvite').mockRejectedValue(
    new Error('This invitation has no organizer to reply to.')
  )
  await respondToInvite(mail, 'declined')
  expect((await stored())?.calendar?.status).toBe('needs-action')
  expect(toasts()).toEqual(['This invitation has no organizer to reply to.'])
})

test('a mail that is filed away while its answer is sent takes the answer along', async () => {
  vi.spyOn(getBridge().mail, 'respondToInvite').mockImplementation(async () => {
    const rows = await db.messages.toArray()
    await detachMessages(db, { moveId: 'move', target: 'archive', moving: rows, removed: rows, relabelled: [] })
  })
  await respondToInvite(mail, 'accepted')
  expect((await db.heldMoves.toArray()).map(({ row }) => row.calendar?.status)).toEqual(['accepted'])
})

test('what fails after the answer was sent doesn’t take it back', async () => {
  vi.spyOn(getBridge().mail, 'respondToInvite').mockResolvedValue()
  vi.spyOn(db.todos, 'where').mockImplementation(() => {
    throw new Error('The database is closed.')
  })
  vi.spyOn(console, 'error').mockReturnValue()
  await respondToInvite(mail, 'accepted')
  expect((await stored())?.calendar?.status).toBe('accepted')
})

test('nobody is asked about an organizer of the sender’s own place', async () => {
  expect(await confirmOrganizer(mail)).toBe(true)
  expect(await confirmOrganizer({ ...mail, calendar: { ...calendar, organizer: { email: 'Bob@EXAMPLE.org' } } })).toBe(
    true
  )
  const { organizer: _, ...withoutOrganizer } = calendar
  expect(await confirmOrganizer({ ...mail, calendar: withoutOrganizer })).toBe(true)
})
