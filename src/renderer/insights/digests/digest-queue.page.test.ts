import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import type { DigestAnswer, DigestRequest, DigestResult } from '../../../bridge/ai.ts'
import { TASK_PAYLOADS } from '../../../main/ai/tasks/task-payloads.ts'
import { extractMailLinks } from '../../../main/ai/text/mail-links.ts'
import type { Insight } from '../../../shared/insight.ts'
import { createDemoBridge } from '../../demo/demo-bridge.ts'
import { DEMO_ACCOUNTS } from '../../demo/people.ts'
import { useApp } from '../../state/app.ts'
import { getBridge, provideDemoBridge } from '../../state/bridge.ts'
import { useUi } from '../../state/ui.ts'
import { db } from '../../store/database.ts'
import type { StoredMessage } from '../../store/message-row.ts'
import { putMessages } from '../../store/messages.ts'
import { patchMessage } from '../../store/patch-messages.ts'
import type { SyncState } from '../../store/sync-state.ts'
import { syncAll } from '../../sync/sync-all.ts'
import { clearDatabase } from '../../testing/clear-database.ts'
import { makeMessage } from '../../testing/make-message.ts'
import { until } from '../../testing/until.ts'
import { acceptTodo, addTodo } from '../todos.ts'
import { startAutoDigests } from './auto-digests.ts'
import { digestStatus, digestsSettled, enqueueDigests, summarizeAgain, summarizeNow } from './digest-queue.ts'
import { collectMailLinks } from './mail-links.ts'

provideDemoBridge(createDemoBridge)

const SIGNED_IN = { signedIn: true, email: 'me@mail.test', plan: 'free', quota: null } as const
const mail = (uid: number) => makeMessage({ accountId: DEMO_ACCOUNTS[0]?.id ?? '', uid, subject: String(uid) })
const id = (uid: number) => mail(uid).id
const toasts = () => useUi.getState().toasts.map(({ message }) => message)

const result = (source: Insight['source'], ...titles: string[]): DigestResult => ({
  insight: {
    mailId: 'any',
    summary: [source],
    links: [],
    language: 'en',
    isSpam: false,
    category: 'important',
    labels: [],
    generatedAt: 1,
    source
  },
  todos: titles.map((title) => ({ title, priority: 'low', dueAt: null }))
})

let requests: DigestRequest[]
let answer: () => Promise<DigestAnswer>

beforeEach(async () => {
  await clearDatabase()
  await putMessages(db, [1, 2, 3, 4, 5].map(mail))
  useApp.setState({ accounts: DEMO_ACCOUNTS.slice(0, 1), ai: SIGNED_IN })
  useUi.setState({ toasts: [] })
  requests = []
  answer = async () => result('claude')
  vi.spyOn(console, 'error').mockImplementation(() => {})
  vi.spyOn(getBridge().ai, 'digest').mockImplementation((request) => {
    requests.push(request)
    return answer()
  })
})
afterEach(async () => {
  await digestsSettled()
  vi.restoreAllMocks()
})

function holdAnswers(): (() => void)[] {
  const held: (() => void)[] = []
  answer = () => new Promise((resolve) => held.push(() => resolve(result('claude', 'Call'))))
  return held
}

test('two run at a time, the user’s goes next, and what has gone is skipped', async () => {
  const held = holdAnswers()
  enqueueDigests([1, 2, 3, 3, 4, 5].map(id))
  summarizeNow(id(1))
  summarizeNow(id(5))
  await db.messages.delete(id(3))
  await until(() => held.length === 2)
  expect(digestStatus(id(4))).toBe('digesting')
  held[0]?.()
  await until(() => held.length === 3)
  answer = async () => result('claude')
  for (const release of held) release()
  await digestsSettled()
  expect(requests.map(({ mail, userRequested }) => `${mail.subject}${userRequested ? '!' : ''}`)).toEqual([
    '1',
    '2',
    '5!',
    '4'
  ])
})

test('switched off, the background waits until it is switched on again, and the user never does', async () => {
  const { prefs, setPrefs } = useApp.getState()
  onTestFinished(() => setPrefs(prefs))
  const held = holdAnswers()
  enqueueDigests([1, 2, 3, 4].map(id))
  await until(() => held.length === 2)
  setPrefs({ ...prefs, autoDigest: false })
  expect(digestStatus(id(3))).toBe('idle')
  summarizeNow(id(5))
  answer = async () => result('claude')
  for (const release of held) release()
  await digestsSettled()
  expect(requests.map(({ mail }) => mail.subject)).toEqual(['1', '2', '5'])
  setPrefs(prefs)
  enqueueDigests([])
  await digestsSettled()
  expect(requests.map(({ mail }) => mail.subject)).toEqual(['1', '2', '5', '3', '4'])
})

test('an AI summary is asked for once and never gives way to an extract; a to-do that the user took stays', async () => {
  const digest = async (start: (mailId: string) => void, next: DigestResult) => {
    answer = async () => next
    start(id(1))
    await digestsSettled()
    return [(await db.insights.get(id(1)))?.source, ...(await db.todos.toArray()).map(({ title }) => title)]
  }
  expect(await digest(summarizeNow, result('heuristic'))).toEqual(['heuristic'])
  expect(await digest(summarizeNow, result('claude', 'First', 'Second'))).toEqual(['claude', 'First'])
  expect(await digest(summarizeNow, result('claude', 'Unasked'))).toEqual(['claude', 'First'])
  expect(await digest(summarizeAgain, result('heuristic'))).toEqual(['claude', 'First'])
  expect(toasts()).toEqual(['Pelliwick AI is not available right now, so the summary was kept.'])
  expect(await digest(summarizeAgain, result('claude', 'Better'))).toEqual(['claude', 'Better'])
  await acceptTodo((await db.todos.toArray())[0]?.id ?? '')
  expect(await digest(summarizeAgain, result('claude', 'Other'))).toEqual(['claude', 'Better'])
})

test('a cancelled meeting is suggested as done, but not the one that replaces it', async () => {
  const meeting = (uid: number, method: string, sequence: number): StoredMessage => ({
    ...mail(uid),
    calendar: { uid: 'tea', title: 'Tea', start: 0, end: 1, allDay: false, status: 'accepted', method, sequence }
  })
  const mails = [meeting(1, 'REQUEST', 0), meeting(2, 'CANCEL', 1), meeting(3, 'REQUEST', 2)]
  await putMessages(db, mails)
  for (const uid of [1, 3, 4]) await addTodo({ title: `Come ${uid}`, mail: mail(uid) })
  summarizeNow(id(2))
  await digestsSettled()
  const suggested = (await db.todos.toArray()).filter(({ suggestedDone }) => suggestedDone)
  expect(suggested.map(({ title }) => title)).toEqual(['Come 1'])
})

test('an invitation that is answered while the AI reads it doesn’t ask for an answer', async () => {
  const calendar = { uid: 'tea', title: 'Tea', start: 0, end: 1, allDay: false, method: 'REQUEST', sequence: 0 }
  await putMessages(db, [{ ...mail(1), calendar: { ...calendar, status: 'needs-action' } }])
  answer = async () => {
    await patchMessage(db, id(1), { calendar: { ...calendar, status: 'declined' } })
    return result('claude', 'Accept the tea')
  }
  summarizeNow(id(1))
  await digestsSettled()
  expect((await db.todos.toArray()).map(({ status }) => status)).toEqual(['ignored'])
})

test('the background tells each failure once, the user’s own request always', async () => {
  const pushToast = vi.spyOn(useUi.getState(), 'pushToast')
  answer = () => Promise.reject(new Error('Down.'))
  enqueueDigests([1, 2, 3, 4, 5].map(id))
  await digestsSettled()
  expect([requests.length, pushToast.mock.calls.length]).toEqual([5, 1])
  summarizeNow(id(1))
  await digestsSettled()
  expect(pushToast).toHaveBeenCalledTimes(2)
})

test('too many requests make the background wait, but never the user', async () => {
  let waitUntil: number | undefined
  answer = async () => {
    const last = requests.at(-1)
    waitUntil ??= Date.now() + 1500
    if (Date.now() >= waitUntil) return result('claude')
    if (!last?.userRequested) return { waitUntil }
    if (last.mail.subject === '2') throw new Error('Too many requests.')
    return result('claude')
  }
  enqueueDigests([1, 2, 3].map(id))
  await digestsSettled()
  expect([requests.length, digestStatus(id(3))]).toEqual([2, 'idle'])
  summarizeNow(id(3))
  expect(digestStatus(id(3))).toBe('digesting')
  summarizeNow(id(2))
  await until(async () => (await db.insights.count()) === 3)
  expect(requests.slice(2, 4).map(({ mail }) => mail.subject)).toEqual(['3', '2'])
  expect([requests.length, toasts()]).toEqual([6, ['Too many requests.']])
})

test('a mail that the AI failed at is left alone for a day, but not by the user or by another model', async () => {
  answer = async () => ({ failed: 'The AI cut the digest short.' })
  const ask = async (start = () => enqueueDigests([id(1)])) => {
    requests = []
    start()
    await digestsSettled()
    return requests.length
  }
  expect([await ask(), toasts()]).toEqual([1, ['The AI cut the digest short.']])
  expect([await ask(), await ask(() => summarizeNow(id(1)))]).toEqual([0, 1])
  useApp.setState({ ai: { ...SIGNED_IN, email: 'other@mail.test' } })
  expect([await ask(), await ask()]).toEqual([1, 0])
  vi.spyOn(Date, 'now').mockReturnValue(Date.now() + 24 * 60 * 60_000)
  expect(await ask()).toBe(1)
})

test('nothing is kept of a mailbox that was removed while the AI was thinking', async () => {
  const held = holdAnswers()
  summarizeNow(id(1))
  await until(() => held.length === 1)
  useApp.setState({ accounts: [] })
  held[0]?.()
  await digestsSettled()
  expect([await db.insights.count(), await db.todos.count()]).toEqual([0, 0])
})

test('no mail or label is too long to be asked about', async () => {
  const long = 'x'.repeat(6000)
  await putMessages(db, [
    { ...mail(1), subject: long, from: { name: long, email: long }, to: Array(1001).fill({ email: long }) }
  ])
  await db.labels.put({ id: 'a', name: long, description: long, color: 'red' })
  summarizeNow(id(1))
  await digestsSettled()
  expect(TASK_PAYLOADS.digest.safeParse(requests)).toMatchObject({ success: true })
})

test('mail that no sync announced is found once the account is known, which is read again after its reset', async () => {
  vi.spyOn(getBridge().mail, 'sync').mockRejectedValue(new Error('Offline.'))
  const getAccount = vi.spyOn(getBridge().ai, 'getAccount')
  useApp.setState({ ai: null })
  const stop = startAutoDigests()
  await syncAll()
  await digestsSettled()
  expect(requests).toEqual([])

  const account = { ...SIGNED_IN, quota: { limit: 1, used: 1, allowance: 1, credits: 0, resetsAt: Date.now() - 1 } }
  getAccount.mockResolvedValue(account)
  useApp.getState().setAi(account)
  await until(() => requests.length === 5)
  await syncAll()
  await syncAll()
  stop()
  expect(getAccount).toHaveBeenCalledOnce()
})

test('what the AI refused is made up for once new mail shows that it answers again', async () => {
  const sync = vi.spyOn(getBridge().mail, 'sync').mockRejectedValue(new Error('Offline.'))
  const { accountId } = mail(1)
  await db.syncStates.put({ accountId, folder: 'INBOX', uidValidity: 1, highestUid: 5 } as SyncState)
  const receive = async (uid: number) => {
    const folder = { accountId, folder: 'INBOX', uidValidity: 1, highestUid: uid, reset: false }
    const news = { ...folder, messages: [mail(uid)], flagUpdates: [], vanishedUids: [] }
    sync.mockResolvedValueOnce(news).mockResolvedValueOnce({ ...news, messages: [] })
    await syncAll()
    await digestsSettled()
  }
  answer = async () => result('heuristic')
  const stop = startAutoDigests()
  onTestFinished(stop)
  await syncAll()
  await until(() => requests.length === 5)
  const later = Date.now() + 60 * 60_000
  vi.spyOn(Date, 'now').mockImplementation(() => later)
  await receive(6)
  expect(requests).toHaveLength(6)
  answer = async () => result('claude')
  await receive(7)
  await until(async () => (await db.insights.toArray()).every(({ source }) => source === 'claude'))
  expect(requests).toHaveLength(13)
})

test('the page knows every link by the address that the AI is offered', () => {
  const html = `<!--[if mso]><a href="https://a.test/mso">x</a><![endif]--><img src="data:image/png;base64,${'A'.repeat(2_200_000)}">
    <a href=" https://a.test/?a=1&amp;b&#61;2&copy=3&ampx&amp&#x63&equals;4&amp=5 ">x</a>`
  expect(extractMailLinks({ html }).map(({ url }) => url)).toEqual([...collectMailLinks({ html }).keys()])
})
