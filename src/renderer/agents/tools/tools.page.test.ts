/*
 * Runs the agents' tools through runAgentTool against a real local database and checks what an
 * agent would be told. Before each test the database is emptied and two accounts are set, one of
 * them with a label. The first tests cover limits, mailbox names, refusals and the shape of
 * results; the later ones check that codes, passwords and card numbers neither show up in an
 * answer nor can be guessed by searching.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import type { AgentTool } from '../../../bridge/agents.ts'
import { makeSnippet } from '../../../shared/html-to-text.ts'
import { useApp } from '../../state/app.ts'
import { db } from '../../store/database.ts'
import type { StoredMessage } from '../../store/message-row.ts'
import { putMessages } from '../../store/messages.ts'
import type { Todo } from '../../store/todo.ts'
import { clearDatabase } from '../../testing/clear-database.ts'
import { makeMessage } from '../../testing/make-message.ts'
import { runAgentTool } from './run-tool.ts'

// The tools wait for folder roles, which need a bridge to ask. The list is empty, so the Trash of
// these tests has to be known by its name.
vi.stubGlobal('pelliwick', { mail: { listFolders: async () => [] } })

const run = (tool: AgentTool, args = {}) => runAgentTool({ tool, arguments: args })
/**
 * A higher uid means a newer mail, and the id follows from it: uid 1 is "m1". Fields that are
 * given replace these.
 */
const mail = (uid: number, fields: Partial<StoredMessage> = {}) =>
  makeMessage({ uid, id: `m${uid}`, accountId: 'a', messageId: `<${uid}@mail.test>`, date: uid * 1000, ...fields })
const todo = (id: string, fields: Partial<Todo> = {}): Todo => ({
  ...{ id, title: id, priority: 'high', done: false, suggestedDone: false, createdAt: 0, updatedAt: 0, source: 'user' },
  ...fields
})

beforeEach(async () => {
  await clearDatabase()
  const accounts = [
    { id: 'a', email: 'me@home.test' },
    { id: 'b', email: 'me@work.test', label: 'Work' }
  ]
  // The cast lets accounts through that have only the fields these tests need.
  useApp.setState({ accounts: accounts as never })
})

test('a search gives ten, or up to fifty, and says what it left out', async () => {
  await putMessages(
    db,
    Array.from({ length: 60 }, (_, index) => mail(index + 1))
  )
  // Without a limit the note must speak of 10 mails, with the limit below of 50, and in both cases
  // of all 60.
  const note = (count: number) => expect.stringContaining(`These are the ${count} newest of 60 matches.`)
  expect(await run('search_mail')).toMatchObject({ label: 'Searched mail', result: { total: 60, note: note(10) } })
  expect(await run('search_mail', { limit: 50 })).toMatchObject({ result: { note: note(50) } })
})

test('a mailbox is found by the user’s name for it', async () => {
  const to = Array.from({ length: 7 }, (_, index) => ({ email: `${index}@mail.test` }))
  // Both mails fit the query, so only the mailbox can tell them apart. The name is given as "
  // work" for "Work", to show that neither spaces nor case matter.
  await putMessages(db, [mail(1, { subject: 'Tea' }), mail(2, { subject: 'Tea', accountId: 'b', to })])
  expect(await run('search_mail', { account: ' work', query: 'TEA', unread: true })).toMatchObject({
    label: 'Searched unread mail in me@work.test for “tea”',
    result: {
      emails: [
        {
          id: 'm2',
          mailbox: 'me@work.test',
          folder: 'Inbox',
          to: [...to.slice(0, 5).map(({ email }) => email), '…and 2 more']
        }
      ]
    }
  })
})

test.each<[AgentTool, object, string]>([
  ['search_mail', { account: 'Club' }, 'No mailbox is called "Club". The mailboxes are me@home.test, me@work.test.'],
  ['search_mail', { after: '2026-02-30' }, 'Invalid search_mail arguments (after)'],
  ['read_mail', { id: 'm9' }, 'No email has the id "m9".'],
  ['read_mail', { id: 'm1' }, 'That email is in Spam or Trash']
])('%s with %j is refused', async (tool, args, error) => {
  // Only m1 is stored, and in the Trash: it serves the last case, while m9 is unknown. The date in
  // the second case is refused because February has no 30th day.
  await putMessages(db, [mail(1, { folder: 'Trash' })])
  expect(await run(tool, args)).toEqual({ ok: false, error: expect.stringContaining(error) })
})

test('a long mail is cut, and what it hasn’t stays away', async () => {
  const from = { email: 'ann@mail.test' }
  // The reply address is the sender's in capitals and must not be told as another one.
  await putMessages(db, [
    mail(1, { subject: 's'.repeat(70), text: 'x'.repeat(30_000), from, replyTo: [{ email: 'ANN@mail.test' }] })
  ])
  await db.todos.bulkAdd([todo('Offered', { mailId: 'm1', status: 'suggested' })])
  const answer = await run('read_mail', { id: 'm1' })
  expect(answer).toMatchObject({
    label: `Read “${'s'.repeat(59)}…”`,
    result: { text: `${'x'.repeat(20_000)}\n[truncated]` }
  })
  expect(Object.keys((answer.ok && answer.result) as object).join(' ')).toBe(
    'id mailbox folder date from to subject unread starred answered text truncated'
  )
})

test('to-dos come by their time, and say nothing of a mail in the Trash', async () => {
  await putMessages(db, [mail(1), mail(2, { folder: 'Trash' })])
  // The due date puts c first; b and a have none and follow by their creation, 1 before 2. The
  // done one counts only when it is asked for, which makes four.
  await db.todos.bulkAdd([
    todo('a', { createdAt: 2 }),
    todo('b', { createdAt: 1, mailId: 'm2' }),
    todo('c', { dueAt: 5000, mailId: 'm1' }),
    todo('d', { done: true })
  ])
  const undated = { due: null, priority: 'high', done: false }
  // The entry for b is compared as a whole: its mail is in the Trash, so neither mailId nor mail
  // may be there.
  expect(await run('list_todos')).toHaveProperty('result', {
    total: 3,
    todos: [
      expect.objectContaining({ title: 'c', mailId: 'm1' }),
      { title: 'b', ...undated },
      { title: 'a', ...undated }
    ]
  })
  expect(await run('list_todos', { include_done: true })).toHaveProperty('result.total', 4)
})

test.each<[AgentTool, object]>([
  ['search_mail', {}],
  ['read_mail', { id: 'm1' }],
  ['list_todos', {}]
])('%s tells no sign-in code, however it is written', async (tool, args) => {
  // The code stands as "482 913" in the text and the snippet, but as "482913" in the to-do's
  // title, so each tool meets it in some spelling.
  const text = 'To sign in to your account,\nenter this code: 482 913'
  await putMessages(db, [mail(1, { subject: 'Welcome back', snippet: '482 913', text })])
  await db.todos.add(todo('Type 482913 in', { mailId: 'm1' }))
  const told = JSON.stringify(await run(tool, args))
  expect(told).toContain('[redacted code]')
  // Looking for the last three digits also catches a code of which only the first half was hidden.
  expect(told).not.toContain('913')
})

test('a code is known as one by either part of its mail', async () => {
  const text = 'To sign in to your account, enter this code: 482913'
  // Only the plain text says that the number is a code, while the text told comes from the HTML,
  // which holds nothing but the number.
  await putMessages(db, [mail(1, { subject: 'Welcome back', text, html: '<p>482 913</p>' })])
  expect(await run('read_mail', { id: 'm1' })).toHaveProperty('result.text', '[redacted code]')
})

test.each([
  ['48', 'Use the code below to sign in.\n482913\nOrder 7755'],
  ['482s', 'Your verification code is 482913. Order 7755'],
  ['hunt', 'Order 7755. Your password is hunter22'],
  ['4111', `Order 7755 ${'and so on '.repeat(13)}card 4111 1111 1111 1111`]
])('a search for "%s" spells out no secret, and other numbers are found', async (guess, text) => {
  // The snippet is made from the text by makeSnippet. In the last case 146 characters come before
  // the card number, so it stands late in what the snippet is made from.
  await putMessages(db, [mail(1, { subject: 'Welcome', text, snippet: makeSnippet({ text }) })])
  // The second query adds a word of the marker that stands for hidden text in answers; that word
  // must not make the mail findable either.
  for (const query of [guess, `redacted ${guess}`]) {
    expect(await run('search_mail', { query })).toHaveProperty('result.total', 0)
  }
  // "775" is the start of the order number, so this shows that the mail itself stays searchable
  // and only its secrets are blanked.
  const found = await run('search_mail', { query: '775' })
  expect(found).toHaveProperty('result.total', 1)
  expect(JSON.stringify(found)).not.toContain('4111')
})
