/*
 * Pins down what the demo's parts expect of each other: the sample mail's make-up, and the
 * behaviour of sync, accounts, label discovery and the assistant behind the bridge. Tests that
 * need a bridge create their own, so that no state in it carries over, while the seeds are built
 * once and only read.
 */
import { expect, test } from 'vitest'
import type { AssistantEvent, AssistantRequest } from '../../bridge/ai.ts'
import { categorize } from '../../shared/categorize.ts'
import { createDemoBridge } from './demo-bridge.ts'
import { DEMO_COLLEAGUE, DEMO_ORGANIZER, DEMO_USER } from './people.ts'
import { buildSeedMessages } from './seed-mail.ts'

const seeds = buildSeedMessages(Date.now())
/**
 * These senders are real people in the sample data and may therefore be rated important.
 */
const people = [DEMO_USER, DEMO_ORGANIZER, DEMO_COLLEAGUE].map(({ email }) => email)
const seed = (uid: number) => seeds.find((message) => message.uid === uid)

test('the sample mail has the shape that the rest of the demo counts on', () => {
  const count = (test: (message: (typeof seeds)[number]) => boolean) => seeds.filter(test).length
  expect(seeds).toHaveLength(22)
  expect(count(({ folder }) => folder === 'INBOX')).toBe(18)
  expect(count(({ flags }) => !flags.seen)).toBe(9)
  expect(count(({ hasListUnsubscribe }) => hasListUnsubscribe)).toBe(6)
  expect(count(({ category }) => category === 'important')).toBe(15)
  // Four mails, given by UID, have to share a single thread id: a set of four equal ids has size
  // 1.
  expect(new Set([602, 106, 603, 107].map((uid) => seed(uid)?.threadId)).size).toBe(1)
  expect(seeds.filter(({ html }) => html?.includes('?')).map(({ uid }) => uid)).toEqual([602, 106, 107])
})

test('no automated sender would pass for a person', () => {
  for (const { from, subject, hasListUnsubscribe, uid } of seeds) {
    // Works the category out afresh from sender and subject, apart from the one written into the
    // seed.
    const category = categorize({ from, subject, hasListUnsubscribe, hasCalendarInvite: false })
    // The second argument names the seed in a failure, which the loop would otherwise hide.
    if (!people.includes(from.email)) expect(category, `seed ${uid}`).not.toBe('important')
    expect(category, `seed ${uid}`).not.toMatch(/verification|social|forums/)
  }
})

test('a folder’s mail comes once, and only to a page that has none', async () => {
  const { mail } = createDemoBridge()
  const inbox = { accountId: 'demo-gmail', folder: 'INBOX' }
  const first = await mail.sync(inbox)
  expect(first.messages.map(({ uid }) => uid)).toEqual([101, 102, 103, 104, 105, 106, 107])
  expect(first.highestUid).toBe(107)
  // The same request again brings nothing, as the folder has already been handed over.
  expect((await mail.sync(inbox)).messages).toEqual([])

  const reloaded = createDemoBridge().mail
  // A new bridge with a sinceUid stands for a page reloaded with its mail still stored. From then
  // on the folder counts as delivered, even for a request without sinceUid.
  expect(await reloaded.sync({ ...inbox, sinceUid: 107 })).toMatchObject({ messages: [], highestUid: 107 })
  expect((await reloaded.sync(inbox)).messages).toEqual([])
})

test('accounts follow the rules of the desktop', async () => {
  const { accounts } = createDemoBridge()
  const edit = (change: object) => accounts.update({ accountId: 'demo-gmail', ...change })
  expect((await edit({ displayName: '  ', label: ' Work ' })).displayName).toBe('mara.lindqvist')
  // An empty label removes the property altogether instead of storing an empty text.
  expect(await edit({ label: '' })).not.toHaveProperty('label')
  // One character over the limit of 60.
  await expect(edit({ label: 'x'.repeat(61) })).rejects.toThrow('Enter an account name of up to 60 characters')
  const again = accounts.add({ email: DEMO_USER.email, password: 'x', provider: 'gmail' })
  await expect(again).rejects.toThrow('This account is already added.')
})

test('discovery finds the default labels that two mails carry, or those of a single mail', async () => {
  const discover = async (mails: typeof seeds) => {
    const request = { mails: mails.map((mail) => ({ ...mail, text: '' })), language: 'auto' } as const
    return (await createDemoBridge().ai.discoverLabels(request)).labels.map(({ id }) => id)
  }
  const inbox = seeds.filter(({ folder }) => folder === 'INBOX')
  expect(await discover(inbox)).toEqual(['ai-news', 'finance', 'travel', 'updates'])
  // In the whole inbox “work” is missing, because too few mails carry it; for a single mail one is
  // enough.
  expect(await discover(inbox.filter(({ uid }) => uid === 101))).toEqual(['work'])
})

test.each([
  ['Find unread emails from this week', { unread: true }],
  ['Find emails with attachments', { has_attachment: true }],
  ['Find the lamp test from Tomas', { query: 'lamp test', from: 'Tomas' }]
])('the assistant makes a fitting search of “%s”', async (text, expected) => {
  const { ai } = createDemoBridge()
  // Subscribed before the question is asked, so the event can't be missed. The promise keeps the
  // first event, and the tool call comes as one.
  const event = new Promise<AssistantEvent>((resolve) => ai.onAssistantEvent(resolve))
  const turns: AssistantRequest['turns'] = [{ role: 'user', text, mails: [] }]
  await ai.startAssistant({ requestId: 'ask', turns, allowTools: true } as AssistantRequest)
  // Compares the whole call, so a stray argument, such as a sender called “this”, would fail the
  // test.
  expect(await event).toHaveProperty('call', { name: 'search_mail', arguments: expected })
})
