import { afterEach, beforeEach, expect, test } from 'vitest'
import { makeMessage } from '../testing/make-message.ts'
import { PelliwickDB } from './database.ts'
import type { StoredInsight } from './insight-row.ts'
import { putMessages } from './messages.ts'
import { recategorizeCache } from './recategorize-cache.ts'

let database: PelliwickDB
beforeEach(() => {
  database = new PelliwickDB(`recategorize-${Math.random()}`)
})
afterEach(() => database.delete())

const insight = (mailId: string, source: StoredInsight['source']): StoredInsight => ({
  mailId,
  source,
  category: 'promotions',
  summary: [],
  links: [],
  language: 'en',
  isSpam: false,
  labels: [],
  generatedAt: 0
})

test('cached mail is filed anew once, in pages, with the word of an AI summary', async () => {
  const mails = [1, 2, 3, 4, 5].map((uid) => makeMessage({ uid, category: 'updates' }))
  await putMessages(database, mails)
  await database.insights.bulkPut([insight(mails[0]?.id ?? '', 'claude'), insight(mails[1]?.id ?? '', 'heuristic')])

  expect(await recategorizeCache(database, 2)).toBe(5)
  const rows = await database.messages.orderBy('date').toArray()
  expect(rows.map(({ category }) => category)).toEqual(['promotions', ...Array(4).fill('important')])

  await database.messages.update(mails[2]?.id ?? '', { category: 'forums' })
  expect(await recategorizeCache(database, 2)).toBe(0)
})
