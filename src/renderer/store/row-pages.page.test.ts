/*
 * Checks that paging through a real database neither loses nor repeats rows, with page sizes below
 * and above the run of seven equal dates.
 */
import { expect, onTestFinished, test } from 'vitest'
import { makeMessage } from '../testing/make-message.ts'
import { PelliwickDB } from './database.ts'
import { allRowPages, folderRowPages } from './row-pages.ts'

test.each([1, 2, 3, 4, 20])('in pages of %i each row comes once, also where many share a date', async (pageSize) => {
  const database = new PelliwickDB(`pages-${pageSize}`)
  onTestFinished(() => database.delete())
  const dates = [1, 2, 5, 5, 5, 5, 5, 5, 5, 8, 9, 9]
  const inbox = dates.map((date, index) => makeMessage({ accountId: 'a', folder: 'INBOX', uid: index + 1, date }))
  // Shares date 5 with the inbox's run, so a folder read that looked at dates alone would pick it
  // up.
  const sent = makeMessage({ accountId: 'a', folder: 'Sent', uid: 50, date: 5 })
  await database.messages.bulkPut([...inbox, sent])

  const uids = async (pages: ReturnType<typeof allRowPages>) => {
    const found: number[] = []
    for await (const rows of pages) found.push(...rows.map(({ uid }) => uid))
    // Sorting leaves page order untested, but a repeated uid stays in the list and fails the
    // comparison.
    return found.sort((a, b) => a - b)
  }
  const all = inbox.map(({ uid }) => uid)
  const folder = { accountId: 'a', folder: 'INBOX' }
  expect(await uids(allRowPages(database, pageSize))).toEqual([...all, 50])
  expect(await uids(folderRowPages(database, folder, pageSize))).toEqual(all)
  // Dates 1 and 2 fall away, and uid 3, dated exactly 5, must remain.
  expect(await uids(folderRowPages(database, { ...folder, since: 5 }, pageSize))).toEqual(all.slice(2))
})
