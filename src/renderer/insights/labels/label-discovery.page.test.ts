/*
 * Runs label discovery against a real database and a demo bridge whose `discoverLabels` is
 * replaced by a mock. Each test sets `answer` to decide what the AI finds, or to change labels,
 * accounts or the signed-in user while the request is still open. The results are then read from
 * the tables. This covers the sample that is sent, the replacement of old labels, and the races
 * with edits and summaries.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import type { DiscoverLabelsRequest, DiscoverLabelsResult } from '../../../bridge/ai.ts'
import { TASK_PAYLOADS } from '../../../main/ai/tasks/task-payloads.ts'
import type { Insight, SmartLabel } from '../../../shared/insight.ts'
import { createDemoBridge } from '../../demo/demo-bridge.ts'
import { DEMO_ACCOUNTS } from '../../demo/people.ts'
import { useApp } from '../../state/app.ts'
import { getBridge, provideDemoBridge } from '../../state/bridge.ts'
import { db } from '../../store/database.ts'
import { addMissingLabels, deleteSmartLabel, editSmartLabel, saveSmartLabel } from '../../store/labels.ts'
import type { StoredMessage } from '../../store/message-row.ts'
import { putMessages } from '../../store/messages.ts'
import { leaveForGood } from '../../store/next-copy.ts'
import { clearDatabase } from '../../testing/clear-database.ts'
import { makeMessage } from '../../testing/make-message.ts'
import { runDigest } from '../digests/run-digest.ts'
import { DEFAULT_SMART_LABELS } from './default-labels.ts'
import { rebuildSmartLabels } from './label-discovery.ts'
import { pickSample } from './label-sample.ts'

// The bridge has to be there before `beforeEach` spies on its methods.
provideDemoBridge(createDemoBridge)

const SIGNED_IN = { signedIn: true, email: 'me@mail.test', plan: 'free', quota: null } as const
const accountId = DEMO_ACCOUNTS[0]?.id ?? ''
const mail = (uid: number, fields: Partial<StoredMessage> = {}) => makeMessage({ accountId, uid, ...fields })
/**
 * Gives the id that a mail with this uid would have, whether or not it is stored.
 */
const id = (uid: number) => mail(uid).id
const label = (id: string): SmartLabel => ({ id, name: id, description: '', color: 'blue' })
const insight = (mailId: string, ...labels: string[]): Insight => ({
  mailId,
  summary: ['A summary.'],
  links: [],
  language: 'en',
  isSpam: false,
  category: 'important',
  labels,
  generatedAt: 1,
  source: 'claude'
})

/**
 * "d2" is found as a label but assigned to no mail, so only the first mail can gain one, "d1".
 */
const FOUND = { labels: [label('d1'), label('d2')], assignments: [{ mailId: id(1), labels: ['d1'] }] }
/**
 * The mock looks this up at each request, so a test may set it after `beforeEach` has run.
 */
let answer: (request: DiscoverLabelsRequest) => Promise<DiscoverLabelsResult>

beforeEach(async () => {
  await clearDatabase()
  await putMessages(db, [mail(1), mail(2)])
  await saveSmartLabel(db, label('old'))
  // Set anew for each test, because some tests below remove the accounts or sign in as somebody
  // else.
  useApp.setState({ accounts: DEMO_ACCOUNTS.slice(0, 1), ai: SIGNED_IN })
  answer = async () => FOUND
  vi.spyOn(getBridge().ai, 'discoverLabels').mockImplementation((request) => answer(request))
})

// The small inbox gives all its 10 mails, which leaves 110 of the 120 places. Spread evenly over
// the indexes 0 to 299 these lie 299 / 109, or about 2.74, apart: the second pick is index 2 and
// the last is 299.
test('a small inbox leaves its places to a large one, whose picks reach from its first mail to its last', () => {
  const inbox = (name: string, length: number) => Array.from({ length }, (_, index) => `${name}${index}`)
  const sample = pickSample([inbox('a', 300), [], inbox('b', 10)])
  expect(new Set(sample).size).toBe(120)
  expect([sample[0], sample[1], sample[109]]).toEqual(['a0', 'a2', 'a299'])
  expect(sample.slice(110)).toEqual(inbox('b', 10))
})

// The card number starts after 785 characters and would end at 804, so a cut near 800 falls inside
// it, and none of its digits may remain. The emoji text stops at 1 + 2 × 399 = 799 units, because
// the next unit would be half an emoji. The mail in "Sent" is left out.
test('the sample is the inbox, newest first, cut to what a request holds but never within a secret', async () => {
  const long = '😀'.repeat(30_000)
  await putMessages(db, [
    mail(2, { html: '<p>In <b>bold</b></p>' }),
    mail(3, { subject: long, text: `x${long}`, from: { name: long, email: long } }),
    mail(4, { folder: 'Sent' }),
    mail(5, { text: `${'word '.repeat(157)}4111 1111 1111 1111` })
  ])
  await rebuildSmartLabels()
  const request = vi.mocked(getBridge().ai.discoverLabels).mock.lastCall?.[0]
  expect(request?.mails.map(({ text }) => text)).toEqual([
    expect.stringMatching(/^(?:word ?)+$/),
    `x${'😀'.repeat(399)}`,
    'In bold',
    'Hello'
  ])
  // Subject, sender name and address are 60,000 units long each, so they must have been cut as
  // well to fit the schema.
  expect(TASK_PAYLOADS.discoverLabels.safeParse([request]).success).toBe(true)
})

test('no mail keeps an id in its old meaning, wherever it is kept', async () => {
  // "d2" was a label once and has been deleted by hand.
  const stale = { labels: ['old', 'd2', 'other'], discoveredLabels: ['d2'] }
  // Stale ids are planted in each place that can hold them: stored mails, insights, what remains
  // of mails that left, and a move that is still held.
  const [away, held] = [mail(3, { folder: 'Archive', ...stale }), mail(4, stale)]
  await putMessages(db, [mail(1, stale), mail(2, { discoveredLabels: ['taken-off'] }), away])
  await db.insights.bulkPut([{ ...insight(away.id, 'old', 'd2'), addedLabels: ['old'] }, insight(id(5), 'd2')])
  await db.transaction('rw', db.tables, async () => leaveForGood(db, [away, mail(5)]))
  await db.heldMoves.put({ moveId: 'move', id: held.id, accountId, row: held, target: 'trash' })
  // The answer is untidy on purpose: it names a label that is being replaced, repeats "d3", and
  // assigns a label to a mail that has left.
  answer = async () => ({
    labels: ['d1', 'd2', 'd3'].map(label),
    assignments: [
      { mailId: id(1), labels: ['old', 'd3', 'd3', 'd1', 'd2'] },
      { mailId: away.id, labels: ['d1'] }
    ]
  })
  await rebuildSmartLabels()

  expect(await db.labels.toCollection().primaryKeys()).toEqual(['d1', 'd2', 'd3'])
  // "other" stays because it is neither an old label nor a discovered one. "d3" is kept once, in
  // the order of the answer.
  expect(await db.messages.get(id(1))).toMatchObject({ labels: ['other', 'd3', 'd1'], discoveredLabels: ['d3', 'd1'] })
  const rest = await Promise.all([
    db.messages.where('id').notEqual(id(1)).toArray(),
    ...[db.insights, db.mailMetadata, db.heldMoves].map((table) => table.toArray())
  ])
  // Searching the JSON finds an id at any depth. The field name must be gone too, which also
  // covers the second mail, whose list held only "taken-off".
  expect(JSON.stringify(rest)).not.toMatch(/"old"|"d\d"|discoveredLabels/)
})

// Each change happens after the request was sent and before its answer arrives, so a check made
// only at the start would miss it. In the last case the inner call rejects, and its error passes
// through `answer` to the outer one.
test.each([
  ['a label is edited', () => editSmartLabel(db, 'old', { name: 'Mine' }), 'Your labels changed'],
  [
    'another user signs in',
    () => useApp.setState({ ai: { ...SIGNED_IN, email: 'you@mail.test' } }),
    'AI account changed'
  ],
  ['a mailbox is removed', () => useApp.setState({ accounts: [] }), 'email accounts changed'],
  ['a second discovery fails', () => rebuildSmartLabels(), 'already running']
])('nothing is replaced when %s meanwhile', async (_, happen, sentence) => {
  answer = async () => {
    await happen()
    return FOUND
  }
  await expect(rebuildSmartLabels()).rejects.toThrow(sentence)
  expect(await db.labels.toCollection().primaryKeys()).toEqual(['old'])
  // `FOUND` assigns "d1" to this mail, so an empty list shows that the assignments were not
  // written either.
  expect((await db.messages.get(id(1)))?.labels).toEqual([])
})

test('an answer without labels keeps the old ones', async () => {
  answer = async () => ({ labels: [], assignments: [] })
  await expect(rebuildSmartLabels()).rejects.toThrow('Your existing labels have been kept.')
  expect(await db.labels.count()).toBe(1)
})

test('a summary that a discovery has overtaken leaves the mail its discovered labels; the next replaces them', async () => {
  const result = { insight: insight(id(1), 'd2'), todos: [] }
  // The first digest has a whole discovery run inside it, after `runDigest` has read the discovery
  // count. Later digests get the plain result.
  vi.spyOn(getBridge().ai, 'digest')
    .mockResolvedValue(result)
    .mockImplementationOnce(async () => {
      await rebuildSmartLabels()
      await editSmartLabel(db, 'd1', { name: 'Mine' })
      return result
    })
  await runDigest(id(1), { userRequested: true, replace: true })
  // The summary is stored, but its "d2" is not, since the count has changed meanwhile. The second
  // run sees no change, so "d2" then replaces "d1", although that label was edited.
  expect((await db.messages.get(id(1)))?.labels).toEqual(['d1'])
  expect(await db.insights.get(id(1))).toMatchObject({ summary: ['A summary.'], labels: [] })

  await runDigest(id(1), { userRequested: true, replace: true })
  expect((await db.messages.get(id(1)))?.labels).toEqual(['d2'])
})

test('the defaults come back where they are missing, and a late edit revives no label', async () => {
  await addMissingLabels(db, DEFAULT_SMART_LABELS)
  await editSmartLabel(db, 'work', { name: 'Office' })
  // The deletion of "old" starts before its edit, which must not write the label back.
  await Promise.all([
    deleteSmartLabel(db, 'finance'),
    deleteSmartLabel(db, 'old'),
    editSmartLabel(db, 'old', { name: 'x' })
  ])
  await addMissingLabels(db, DEFAULT_SMART_LABELS)
  // Defaults are matched by id, so the renamed "work" counts as present and stays "Office". Rows
  // come in the order of their ids, which puts the restored "Finance" second again.
  expect((await db.labels.toArray()).map(({ name }) => name)).toEqual([
    'AI News',
    'Finance',
    'Travel',
    'Updates',
    'Office'
  ])
})
