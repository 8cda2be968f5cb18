/*
 * Runs the chat functions against the demo bridge and the app's database, without rendering a
 * component. Before each test the database holds one mail, the account has AI quota left, and a
 * new chat has that mail pending for its first question. The tests then ask, stop, attach or
 * compose as the interface would, and read the outcome from the stores, the database and the
 * toasts. Where the timing of an answer matters, holdRequests replaces the bridge's request and
 * the test sends the model's events itself, so their order against the user's actions is exact.
 */
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import type { AssistantRequest } from '../../bridge/ai.ts'
import type { AiAccount } from '../../bridge/ai-account.ts'
import type { MailAccount } from '../../shared/mail-account.ts'
import type { ToolCall } from '../../shared/tool-call.ts'
import { useCompose } from '../composer/compose-store.ts'
import { openComposer } from '../composer/open-composer.ts'
import { createDemoBridge } from '../demo/demo-bridge.ts'
import { useFolders } from '../mailbox/folders.ts'
import { useApp } from '../state/app.ts'
import { getBridge, provideDemoBridge } from '../state/bridge.ts'
import { useUi } from '../state/ui.ts'
import { db } from '../store/database.ts'
import { putMessages } from '../store/messages.ts'
import { remapReferences } from '../store/remap-references.ts'
import { clearDatabase } from '../testing/clear-database.ts'
import { makeMessage } from '../testing/make-message.ts'
import { until } from '../testing/until.ts'
import { askQuestion, handleAssistantEvent, stopAssistant } from './ask.ts'
import { useAssistant } from './assistant-store.ts'
import { attachMail, deleteChat, leaveChatsOfAccount, listenForAssistantEvents, startChat } from './chats.ts'
import { composeFromDraft } from './compose-from-draft.ts'
import { runAssistantTool } from './lookups.ts'

provideDemoBridge(createDemoBridge)

/**
 * Pending in the chat from the start, so the first question gives it the ref m1. Its Gmail id
 * comes back on the filed copy in the folder test, which has another id of its own.
 */
const lease = makeMessage({ uid: 1, subject: 'The lease', text: 'Please sign. Soon.', gmailMessageId: 'g1' })
/**
 * Read anew at each call, as a state object taken earlier wouldn't show later changes.
 */
const assistant = () => useAssistant.getState()
const roles = () => assistant().chat.turns.map(({ role }) => role)
const stored = () => db.assistantChats.get(assistant().chat.id)
const toasts = () => useUi.getState().toasts.map(({ message }) => message)
/**
 * With a limit of 10, signedIn(0) leaves the whole quota and signedIn(10) leaves none.
 */
const signedIn = (used: number) => ({ signedIn: true, quota: { used, limit: 10 } }) as AiAccount

/** Takes the model's place: the test sends its events. */
function holdRequests() {
  const requests: AssistantRequest[] = []
  // The promise resolves without any answer, so the run stays open until the test sends an event
  // for it.
  vi.spyOn(getBridge().ai, 'startAssistant').mockImplementation(async (request) => void requests.push(request))
  // Taken when an event is sent, not when the helper is made: after a lookup has led to a second
  // request, say and call address that one.
  const requestId = () => requests.at(-1)?.requestId ?? ''
  return {
    requests,
    say: (type: 'delta' | 'done', text: string) => handleAssistantEvent({ requestId: requestId(), type, text }),
    call: (call: ToolCall) => handleAssistantEvent({ requestId: requestId(), type: 'tool-call', text: '', call })
  }
}

beforeEach(async () => {
  // The order matters: startChat at the end reads the mail from the database, so the mail has to
  // be stored by then.
  await clearDatabase()
  await putMessages(db, [lease])
  const accounts = [{ id: 'account', email: 'me@example.org', displayName: 'Mara Berg' } as MailAccount]
  useApp.setState({ accounts, ai: signedIn(0) })
  useFolders.getState().setList('account', { status: 'ready', folders: [] })
  // Listening starts here at once; what is handed over for the end of the test is the function
  // that stops it.
  onTestFinished(listenForAssistantEvents())
  // Showing a new chat also stops a run that the test before may have left open.
  await startChat(lease.id)
})
afterEach(() => {
  vi.restoreAllMocks()
  useCompose.getState().close()
  useUi.setState(useUi.getInitialState())
})

test('the demo searches, and its draft goes into the untouched reply that is open already', async () => {
  askQuestion('Find related emails')
  await until(() => !assistant().run)
  expect(assistant().chat.turns.at(-1)).toMatchObject({ text: 'Here is what I found:\n- The lease, from Ann Lee [m1]' })

  askQuestion('Draft a reply')
  await until(() => !assistant().run)
  // Opened by hand before the draft is used, so that composeFromDraft finds a reply in which
  // nothing was written yet.
  await openComposer('reply', lease)
  // The same id further down proves that the draft went into this reply and not into a second one.
  const { id } = useCompose.getState().draft ?? {}
  useUi.getState().setAssistantOpen(true)
  // The draft is part 1 of the answer, as another part comes before it; for a part that is no
  // draft nothing would happen.
  await composeFromDraft(assistant().chat.turns.at(-1)?.id ?? '', 1)
  expect(useCompose.getState().draft).toMatchObject({ id, text: expect.stringMatching(/^Hi Ann,.*Mara$/s) })
  expect(useUi.getState()).toMatchObject({ assistantOpen: false, selectedMailId: lease.id })
})

test('a reply to a mail that is gone opens as a new message', async () => {
  const model = holdRequests()
  askQuestion('Answer')
  model.say('done', '<draft>Bcc: bo@x.test, nobody\nSubject: Re: Lease\nIn reply to: m1\n\nHi</draft>')
  // Deleted between the answer and its use: the draft still names m1, but the mail behind it can't
  // be found.
  await db.messages.delete(lease.id)
  await composeFromDraft(assistant().chat.turns.at(-1)?.id ?? '', 0)
  expect(useCompose.getState().draft).toMatchObject({
    mode: 'new',
    subject: 'Re: Lease',
    bcc: 'bo@x.test',
    showBcc: true
  })
  expect(toasts()).toEqual([expect.stringContaining('opens as a new message')])
})

test('a stop keeps what was written, and nothing of a lookup under way', async () => {
  const model = holdRequests()
  askQuestion('Well?')
  // One question at a time: while a run is open, a second one is refused and adds no turn.
  expect(askQuestion('And?')).toBe(false)
  model.call({ name: 'read_mail', arguments: { ref: 'm1' } })
  // Comes before the lookup has its result, so the call is taken out of the chat again and no tool
  // turn follows.
  stopAssistant()
  askQuestion('Again')
  model.say('delta', 'Half ')
  stopAssistant()
  // Still carries the id of the stopped request, so it must change nothing: the stored text stays
  // "Half".
  model.say('done', 'Half and whole')
  // While this equal lookup is awaited, the stopped one has time to finish too. If it still led
  // on, a third request would be counted below.
  await runAssistantTool(assistant().chat, { name: 'read_mail', arguments: { ref: 'm1' } })
  expect(model.requests).toHaveLength(2)
  // An array has to match in length as well, so a leftover call or tool turn would fail here.
  expect((await stored())?.turns).toMatchObject([{ text: 'Well?' }, { text: 'Again' }, { text: 'Half', stopped: true }])
})

test('a lookup tells no sign-in code', async () => {
  // The code stands in both the text and the snippet, so it would show whichever of them a lookup
  // quotes.
  await putMessages(db, [
    makeMessage({ uid: 2, subject: 'Your sign-in code', text: 'Enter 483920.', snippet: 'Enter 483920.' })
  ])
  const found = await runAssistantTool(assistant().chat, { name: 'search_mail', arguments: { query: 'enter' } })
  // Runs on the chat that the search returned, since only that one knows the ref the search has
  // just given.
  const read = await runAssistantTool(found.chat, { name: 'read_mail', arguments: { ref: found.turn.refs[0] } })
  for (const { turn } of [found, read]) expect(turn.result).toContain('Enter [redacted code].')
})

test('a refusal that comes before the request is answered is shown', () => {
  // An async function runs its body at once, so the error arrives while askQuestion is still
  // making the request. The run has to be known by then, or the event would belong to none.
  vi.spyOn(getBridge().ai, 'startAssistant').mockImplementation(async ({ requestId }) =>
    handleAssistantEvent({ requestId, type: 'error', message: 'No.' })
  )
  askQuestion('Well?')
  expect(assistant()).toMatchObject({ run: null, error: 'No.' })
})

test('a chat follows a mail to another folder, even in the middle of a lookup', async () => {
  const model = holdRequests()
  const filed = makeMessage({ folder: 'All', uid: 9, gmailMessageId: 'g1' })
  await putMessages(db, [filed])
  askQuestion('Well?')
  await db.messages.delete(lease.id)
  // Not awaited yet, so that the lookup in the next step starts while the ids are still being
  // replaced.
  const filing = db.transaction('rw', db.tables, async () => remapReferences(db, [{ source: lease, target: filed }]))
  model.call({ name: 'list_todos', arguments: {} })
  await filing
  await until(() => model.requests.length === 2)
  model.say('done', 'See [m1].')
  expect(roles()).toEqual(['user', 'assistant', 'tool', 'assistant'])
  // Polled, because the chat is stored after the event has been handled.
  await expect.poll(stored).toMatchObject({ mails: { m1: { mailId: filed.id } } })
  // The id also stands in the attachments of the question, not just in the chat's list of mails,
  // so the whole chat is searched for it.
  expect(JSON.stringify(await stored())).not.toContain(lease.id)
})

test('a chat that is deleted or loses its account while it answers doesn’t come back', async () => {
  const model = holdRequests()
  askQuestion('Well?')
  model.say('delta', 'Half')
  // Shows a new chat before it deletes, which stops the answer; the event that follows then finds
  // no run that could store the chat again.
  await deleteChat(assistant().chat.id)
  model.say('done', 'Whole')
  expect(await db.assistantChats.count()).toBe(0)

  // The new chat has no turns, so it is the pending mail that ties it to the account.
  await attachMail(lease.id)
  leaveChatsOfAccount('account')
  expect(assistant().pending).toEqual([])
})

test('five mails go with a chat, however quickly they are chosen', async () => {
  const others = [2, 3, 4, 5, 6].map((uid) => makeMessage({ uid }))
  await putMessages(db, others)
  // The lease is pending already and is passed over without a word. Of the five others four fit
  // beside it, and the last gets the one toast. The limit holds because attachMail counts again
  // once each mail has been read.
  await Promise.all([lease, ...others].map(({ id }) => attachMail(id)))
  expect(assistant().pending).toHaveLength(5)
  expect(toasts()).toEqual([expect.stringContaining('up to 5 emails')])
})

test.each([
  [signedIn(10), { subscriptionPrompt: { reason: 'quota', feature: 'assistant' } }],
  [{ signedIn: false } as const, { settings: { open: true, tab: 'accounts' } }]
])('without usable AI nothing is asked, and the way to it opens', (ai, shown) => {
  // Replaces the usable account that was set up before the test.
  useApp.setState({ ai })
  expect([askQuestion('Well?'), roles()]).toEqual([false, []])
  expect(useUi.getState()).toMatchObject(shown)
})

// No question has been asked here, so the lease is pending but has no ref yet: read_mail doesn't
// know m1, while search_mail and list_todos give it out. A mail's own id is no ref either.
test.each([
  [
    'search_mail',
    { query: 'lease' },
    /^Found 1 email, newest first.\n\[m1] .* · Subject: The lease · unread · Inbox\n/
  ],
  ['search_mail', { after: 'soon' }, /^Invalid search_mail arguments/],
  ['read_mail', { ref: 'm1' }, /^No email has the ref "m1"\./],
  ['read_mail', { ref: lease.id }, /^No email has the ref/],
  [
    'list_todos',
    {},
    /^2 schedules, soonest first:\n- Pay · due .* · high priority\n- Sign · no due date .* from \[m1]$/
  ],
  ['search', {}, /^Unknown tool "search"\./]
])('%s with %j', async (name, args, result) => {
  const todo = {
    priority: 'high',
    done: false,
    suggestedDone: false,
    createdAt: 1,
    updatedAt: 1,
    source: 'ai'
  } as const
  // Stored out of order on purpose: "Pay" has a due date and comes first, "Sign" has none. "Pay"
  // names a mail that doesn't exist and so shows no source, and the suggested one isn't listed,
  // which leaves two.
  await db.todos.bulkPut([
    { ...todo, id: '1', title: 'Sign', mailId: lease.id },
    { ...todo, id: '2', title: 'Pay', dueAt: 5, mailId: 'gone' },
    { ...todo, id: '3', title: 'Perhaps', status: 'suggested' }
  ])
  expect((await runAssistantTool(assistant().chat, { name, arguments: args })).turn.result).toMatch(result)
})
