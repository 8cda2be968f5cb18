/*
 * Takes one running program through a series of features, with local mail, SMTP, calendar and AI
 * servers behind it, and checks what each step changes elsewhere. The tests share the program, its
 * three mailboxes, the topics and the record of sent mail, so they must run in order and none can
 * run alone. Mail enters through receive, the page is read through the small locator helpers, and
 * assistantFinds and agentFinds ask for the same data by two other routes. Errors of the page
 * gather in one list, which the last test expects to be empty.
 */
import { readdirSync } from 'node:fs'
import { join } from 'node:path'
import type { Locator } from 'playwright-core'
import { afterAll, beforeAll, expect, inject, test, vi } from 'vitest'
import { addMailbox } from './add-mailbox.ts'
import { type AgentSetup, connectAgent } from './connect-agent.ts'
import { type Launched, launch, waitFor } from './desktop.ts'
import { type AiServiceServer, SERVICE_PASSWORD, startAiService } from './servers/ai-service.ts'
import { answerAllTasks, type Opinions } from './servers/all-tasks.ts'
import { type CalendarHost, startCalendarHost } from './servers/calendar-host.ts'
import { deliver } from './servers/dovecot.ts'
import { type Smtp, startSmtp } from './servers/smtp.ts'

// A week's work with three mailboxes and everything switched on: what one feature changes, the others show.
// Each test goes on where the one before has ended.

const dovecot = inject('dovecot')
/**
 * The process id keeps the mailboxes of one run apart from those of another on the injected mail
 * server.
 */
const HOME = `home.${process.pid}@mail.test`
const WORK = `work.${process.pid}@mail.test`
const CLUB = `club.${process.pid}@mail.test`
const PATIENTLY = { timeout: 30_000 }
const DAY_MS = 86_400_000

// Each step is long, and the last one holds a whole start.
vi.setConfig({ testTimeout: 180_000, hookTimeout: 180_000 })

/**
 * The last test puts a second launch in here, so the helpers below are functions that read it at
 * each call. A locator kept from the first launch would point at a closed page.
 */
let program: Launched
let smtp: Smtp
let service: AiServiceServer
let calendars: CalendarHost
/**
 * Set by the agent test and used again after the restart, which shows that the copied setup
 * outlives the program.
 */
let agentSetup: AgentSetup
/**
 * Tests assign a new list before they have labels discovered or rebuilt. The opinions read it
 * through a function, so the model's next answer follows it.
 */
let topics: readonly string[] = []
/**
 * Filled by both launches and never emptied, so an error in an early test makes the last one fail.
 */
const problems: string[] = []

/**
 * These rules decide the figures that the tests expect. A subject that ends in a question mark
 * gets a draft, so "Lunch in Lisbon?" has one and "Lisbon hotel" has none; just two subjects yield
 * a to-do. The topic test heeds upper and lower case.
 */
const opinions: Opinions = {
  topics: () => topics,
  isAbout: (subject, topic) => subject.includes(topic),
  reply: (subject) => (subject.endsWith('?') ? 'Gladly.' : undefined),
  todo: (subject) => ({ 'Garden invoice': 'Pay the gardener', 'Summer party': 'Reply to the invitation' })[subject]
}

beforeAll(async () => {
  const { password } = dovecot
  smtp = await startSmtp({ password })
  calendars = await startCalendarHost()
  service = await startAiService()
  service.addUser(HOME)
  // The assistant makes the lookup that it is handed as its question, and repeats what it has found.
  service.model.answer = (call) => (call.body.stream ? chatAnswer(call.user) : answerAllTasks(opinions, call))
  // A day-old date puts these three before the moment when the first test switches drafting on.
  receive(HOME, 'Garden plans', { at: Date.now() - DAY_MS })
  receive(WORK, 'Lisbon hotel', { at: Date.now() - DAY_MS })
  receive(CLUB, 'Lisbon regatta', { at: Date.now() - DAY_MS })
  await start()
  for (const email of [HOME, WORK, CLUB]) {
    await addMailbox(program.page, { email, displayName: 'Mara', dovecot, smtp })
  }
  // HOME is the user of the AI account as well as a mailbox, which is why the synced calendar is
  // later looked up under that address.
  await program.page.evaluate((login) => pelliwick?.ai.signIn(login), { email: HOME, password: SERVICE_PASSWORD })
  await program.page.reload()
  // The tests start only when each of these mails has its summary; expectListed reads subjects
  // from the same "In short:" text.
  for (const subject of ['Garden plans', 'Lisbon hotel', 'Lisbon regatta']) await row(`In short: ${subject}`).waitFor()
  await button(/^Show sidebar/).click()
})
afterAll(async () => {
  // The program goes first, so that its servers are still there while it closes.
  await program.close()
  await Promise.all([smtp.stop(), service.stop(), calendars.stop()])
})

async function start(userData?: string): Promise<void> {
  // Without a folder the spread adds nothing and launch chooses for itself. With the folder of an
  // earlier launch, the program finds that one's data again.
  program = await launch({ env: service.env, ...(userData && { userData }) })
  // A new launch has a new page, so the listeners must be attached here and not once in the setup.
  program.page.on('pageerror', ({ message }) => problems.push(message))
  program.page.on('console', (message) => message.type() === 'error' && problems.push(message.text()))
}

const button = (name: string | RegExp) => program.page.getByRole('button', { name, exact: true })
const shown = (text: string | RegExp) => program.page.getByText(text).first().waitFor()
/**
 * The text may stand anywhere in the row, in upper or lower case, and an empty text matches every
 * row.
 */
const row = (text: string) => program.page.getByTestId('mail-row').filter({ hasText: text })
const press = (key: string) => program.page.keyboard.press(key)
const sidebar = () => program.page.getByRole('complementary', { name: 'Sidebar' })
/**
 * Matches the beginning only, since a sidebar entry may have more in its name, such as a count.
 * The name becomes part of a pattern, so it should be plain words.
 */
const go = (name: string) =>
  sidebar()
    .getByRole('button', { name: new RegExp(`^${name}`) })
    .first()
    .click()
/**
 * What has not appeared yet counts as gone too, so wait first for something that proves the page
 * is up to date.
 */
const gone = (locator: Locator) => expect.poll(() => locator.count(), PATIENTLY).toBe(0)
/**
 * Makes the compact UTC form that calendar files use: 2030-01-02T03:04:05.678Z becomes
 * 20300102T030405Z.
 */
const calendarTime = (time: number) => new Date(time).toISOString().replace(/[-:]|\.\d+/g, '')

interface MailOptions {
  readonly at?: number
  readonly type?: string
  readonly body?: string
}

/** Dates have whole seconds, and a new mail's must not lie before the moment when drafting was switched on. */
function receive(to: string, subject: string, options: MailOptions = {}): void {
  // The header drops the milliseconds. A mail made at 12:00:00.900 would be dated 12:00:00, before
  // a switch at 12:00:00.500; the added second makes it 12:00:01.
  const { at = Date.now() + 1000, type = 'text/plain', body = 'Hello Mara.' } = options
  const headers = `From: Ann Lee <ann@mail.test>\nTo: <${to}>\nSubject: ${subject}\nDate: ${new Date(at).toUTCString()}`
  const source = `${headers}\nMessage-ID: <${subject.replace(/\W/g, '')}@mail.test>\nContent-Type: ${type}\n\n${body}\n`
  deliver(dovecot, to, source.replaceAll('\n', '\r\n'))
}

/**
 * The event lasts one hour, and its UID comes from its beginning, so two events need different
 * beginnings. The head goes into the calendar and the people into the event; each must bring its
 * own line end, as none is added.
 */
function calendarWith(title: string, begin: number, head = '', people = ''): string {
  const times = `DTSTAMP:${calendarTime(begin)}\nDTSTART:${calendarTime(begin)}\nDTEND:${calendarTime(begin + 3_600_000)}`
  const event = `BEGIN:VEVENT\nUID:${begin}@mail.test\n${times}\nSUMMARY:${title}\n${people}END:VEVENT`
  return `BEGIN:VCALENDAR\nVERSION:2.0\nPRODID:-//Example//EN\n${head}${event}\nEND:VCALENDAR`
}

function chatAnswer(last: string): string {
  // The greedy match runs to the last brace of the line, so the nested arguments stay whole. When
  // the text holds no lookup, as with a result that is handed back, the chat ends with a plain
  // sentence.
  const lookup = /\{"name".*\}/.exec(last)?.[0]
  return lookup ? `<tool_call>${lookup}</tool_call>` : 'That is all.'
}

/** What the assistant's model is told when it makes this lookup. */
async function assistantFinds(name: string, args = {}): Promise<string> {
  const chatCalls = () => service.model.calls.filter(({ body }) => body.stream)
  // The calls of the whole run stay in the list, so the new ones are found by counting from here.
  const before = chatCalls().length
  const panel = program.page.getByRole('region', { name: 'Pelliwick AI' })
  await button(/^Ask Pelliwick AI/).click()
  await panel.getByRole('textbox').fill(JSON.stringify({ name, arguments: args }))
  await press('Enter')
  // One lookup takes two chat calls. With four made before, index 4 is the question and index 5
  // the call that carries the result, whose user text is returned.
  const { user } = await waitFor('the lookup', () => chatCalls()[before + 1], PATIENTLY.timeout)
  // The button is there while an answer runs. Waiting for its end keeps this run from reaching
  // into the next lookup.
  await gone(button('Stop'))
  await panel.getByRole('textbox').press('Escape')
  await gone(panel)
  return user
}

async function agentFinds(name: string, args = {}): Promise<string> {
  // The server may still be starting, above all after the restart, so a failed connection becomes
  // null and is tried again.
  const client = await waitFor('the server for agents', () => connectAgent(agentSetup).catch(() => null))
  const { content } = await client.callTool({ name, arguments: args })
  await client.close()
  return (content as { text: string }[]).map(({ text }) => text).join()
}

async function expectListed(subjects: readonly string[]): Promise<void> {
  // A row without a summary yields its whole text, which matches no subject, so the poll goes on
  // until the summaries are there too.
  const listed = async () => (await row('').allInnerTexts()).map((text) => /In short: (.*)/.exec(text)?.[1] ?? text)
  // The found subjects are sorted and the expected ones are not: callers must give them in sorted
  // order, and the list must hold no others.
  await expect.poll(async () => (await listed()).sort(), PATIENTLY).toEqual(subjects)
}

async function expectOnDashboard(...figures: readonly RegExp[]): Promise<void> {
  await go('Dashboard')
  for (const figure of figures) await button(figure).first().waitFor()
}

test('new mail of all mailboxes is summarized and drafted for, and the dashboard tells what waits', async () => {
  // Drafting is switched on before the mails are delivered, because it is for new mail.
  await go('Reply drafts')
  await program.page.getByRole('checkbox', { name: 'Draft replies to new mail' }).check()
  await expectOnDashboard(/^3 Mailboxes managed/)
  // The club's mailbox has not answered yet by this line, and the dashboard shows that as "RSVP
  // needed".
  const people = `ORGANIZER;CN=Ann Lee:mailto:ann@mail.test\nATTENDEE;PARTSTAT=NEEDS-ACTION:mailto:${CLUB}\n`
  receive(CLUB, 'Summer party', {
    type: 'text/calendar; method=REQUEST',
    body: calendarWith('Party at the lake', Date.now() + 2 * DAY_MS, 'METHOD:REQUEST\n', people)
  })
  receive(HOME, 'Garden invoice')
  receive(HOME, 'Parking notice')
  receive(WORK, 'Lunch in Lisbon?')
  await button('Refresh').click()
  // Only the lunch mail ends in a question mark, hence one draft. The invoice and the party have a
  // to-do each, hence two suggested schedules.
  await expectOnDashboard(
    /^4 unread Primary conversations/,
    /^1 AI reply draft ready to send/,
    /^2 AI-suggested schedules/,
    /^Party at the lake.*RSVP needed/
  )
})

test('a mail that is archived in the list leaves the dashboard, and search finds the rest', async () => {
  await go('Inbox')
  await row('Parking notice').click({ button: 'right' })
  await program.page.getByRole('menuitem', { name: /^Archive/ }).click()
  await expectOnDashboard(/^3 unread Primary conversations/)

  await go('Inbox')
  await program.page.getByLabel('Search mail').fill('lisbon')
  // The lower-case search finds capitalized subjects, and from two mailboxes: the hotel and the
  // lunch came to WORK, the regatta to CLUB.
  await expectListed(['Lisbon hotel', 'Lisbon regatta', 'Lunch in Lisbon?'])
  await button('Clear search').click()
})

test('a reply from the queue leaves from its own mailbox, marks its mail and is counted', async () => {
  await go('Reply drafts')
  await button('Send').click()
  await shown('No replies waiting')
  expect(smtp.sent).toHaveLength(1)
  expect(smtp.sent[0]?.source).toContain(`From: Mara <${WORK}>`)
  // In a Maildir the flags end the file name and R means replied, so a name ending in ":2,RS"
  // matches. This asks the mail server's own files, not the program.
  await expect.poll(() => readdirSync(join(dovecot.folder, 'mail', WORK, 'cur')).join(), PATIENTLY).toMatch(/,[A-Z]*R/)
  await expectOnDashboard(/^1 AI reply .*1 sent · 0 waiting/, /Emails received 1 sent/)
  // The word stands only in the reply that was just sent, so this proves that sent mail can be
  // searched.
  expect(await assistantFinds('search_mail', { query: 'gladly' })).toContain('Subject: Re: Lunch in Lisbon?')
})

test('an accepted invitation waits no more, and its to-do is ticked off for everyone', async () => {
  await go('Inbox')
  await row('Garden invoice').click()
  await button('Add to schedule').click()
  // One of the two suggestions has been taken, so one is left. The party then adds the second open
  // entry, and ticking it off gives one open and one completed.
  await expectOnDashboard(/^1 AI-suggested schedule/)
  await button(/^Party at the lake/).click()
  await button('Add to schedule').click()
  await button('Yes').click()
  await shown('Accepted · Ann notified')
  expect(smtp.sent.at(-1)?.source).toContain(`<${CLUB}>`)
  await expectOnDashboard(/AI schedules.*2 open/)
  await gone(program.page.getByText('RSVP needed'))

  await go('Calendar')
  await program.page.getByRole('checkbox', { name: 'Mark “Reply to the invitation” as done' }).click()
  await expectOnDashboard(/AI schedules.*1 open · 1 completed/)
  const open = await assistantFinds('list_todos')
  expect(open).toContain('Pay the gardener')
  expect(open).not.toContain('Reply to the invitation')
})

test('a subscribed calendar shows its events and goes to the account', async () => {
  await go('Calendar')
  await button('Calendars').click()
  await button('Add calendar…').click()
  await program.page.getByLabel('Calendar address').fill(calendars.publish('/a.ics', calendarWith('Choir', Date.now())))
  await press('Enter')
  await button(/^Choir/)
    .first()
    .waitFor()
  // The page may show the calendar before the account has it, so the server's copy is polled.
  await expect.poll(() => service.sync.items(HOME, 'calendars'), PATIENTLY).toHaveLength(1)
})

test('rebuilt labels show in the sidebar, the list, the assistant and the dashboard, and new mail gets them', async () => {
  const name = program.page.getByRole('textbox', { name: 'Label name', exact: true })
  // Must be set before the discovery starts, as the model proposes what stands here at that
  // moment.
  topics = ['Garden']
  await button('Configure smart labels').press('Enter')
  await button('Discover with AI').click()
  await button('Discover labels').click()
  await button('Rebuild labels').waitFor()
  await press('Escape')
  await go('Garden')
  await expectListed(['Garden invoice', 'Garden plans'])
  expect(await assistantFinds('search_mail', { query: 'garden' })).toContain('Labels: Garden')

  topics = ['Lisbon']
  await button('Configure smart labels').press('Enter')
  await button('Rebuild labels').click()
  await program.page.getByRole('alertdialog').getByRole('button', { name: 'Rebuild labels' }).click()
  // The field changes to the new name when the rebuild has its result; closing earlier would leave
  // the next steps with the old label.
  await expect.poll(() => name.inputValue(), PATIENTLY).toBe('Lisbon')
  await press('Escape')
  // The new label has the old one's id: its list must not go on under another name.
  await row('Summer party').waitFor()
  expect(await assistantFinds('search_mail', { query: 'garden' })).not.toContain('Labels:')
  expect(await assistantFinds('search_mail', { query: 'regatta' })).toContain('Labels: Lisbon')
  await go('Lisbon')
  await gone(sidebar().getByText('Garden'))
  // This subject is about the topic and ends in a question mark, so one mail tests both the label
  // and the draft. It makes four under Lisbon, and one waiting draft, as the lunch reply has been
  // sent.
  receive(HOME, 'Train to Lisbon?')
  await button('Refresh').click()
  await expectListed(['Lisbon hotel', 'Lisbon regatta', 'Lunch in Lisbon?', 'Train to Lisbon?'])
  await expectOnDashboard(/^Lisbon 4$/, /^1 AI reply draft ready to send/)
})

test('an agent finds what the user has done', async () => {
  const { desktop } = program
  await desktop.clickMenu('settings')
  await button('MCP').click()
  await program.page.getByRole('checkbox', { name: 'Allow AI agents' }).click()
  await button('Cursor').click()
  await button('Copy setup').click()
  // Takes the first text that this program has copied, so no earlier step may copy anything.
  agentSetup = JSON.parse(await waitFor('the setup', () => desktop.copied[0])).mcpServers.pelliwick
  await press('Escape')
  // The expected list must match in length too, so the to-do that was ticked off may not come
  // back.
  expect(JSON.parse(await agentFinds('list_todos'))).toMatchObject({ todos: [{ title: 'Pay the gardener' }] })
  expect(await agentFinds('search_mail', { query: 'gladly' })).toContain('Re: Lunch in Lisbon?')
  // Nobody has opened that folder.
  await expect.poll(() => agentFinds('search_mail', { query: 'parking' }), PATIENTLY).toContain('Archive')
})

test('all of it is there after a restart, and nothing is asked of the model again', async () => {
  await go('Inbox')
  await row('Train to Lisbon?').click({ button: 'right' })
  await program.page.getByRole('menuitem', { name: /^Archive/ }).click()
  await gone(row('Train to Lisbon?'))
  // Counted before the quit, so the slice at the end holds whatever was asked while quitting and
  // since the restart.
  const asked = service.model.calls.length
  await program.desktop.act('quit')
  // The old process must have ended before a second one opens the same folder.
  await program.desktop.ended()
  await start(program.desktop.userData)

  await go('Lisbon')
  await expectListed(['Lisbon hotel', 'Lisbon regatta', 'Lunch in Lisbon?'])
  // Two drafts were made in all: the lunch reply was sent and the one for the train still waits,
  // although its mail is archived.
  await expectOnDashboard(/^2 AI replies .*1 sent · 1 waiting/, /AI schedules.*1 open · 1 completed/)
  await gone(program.page.getByText('RSVP needed'))
  await go('Calendar')
  await button(/^Choir/)
    .first()
    .waitFor()
  await go('Reply drafts')
  await program.page.getByRole('article').getByText('Train to Lisbon?').waitFor()
  await shown(/^Synced /)
  // The program was quit while this move could still be taken back.
  await expect.poll(() => agentFinds('search_mail', { query: 'train' }), PATIENTLY).toContain('Archive')
  // Comparing subject lines instead of a count makes a failure name the mail that was asked about
  // again.
  expect(service.model.calls.slice(asked).map(({ user }) => /^Subject: .*/m.exec(user)?.[0])).toEqual([])
  // These are the lunch reply and the answer to the invitation; a third would mean that the
  // restart had sent something again.
  expect(smtp.sent).toHaveLength(2)
  expect(problems).toEqual([])
})
