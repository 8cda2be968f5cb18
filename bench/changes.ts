/*
 * Measures what changes the list: new mail coming in, archiving with undo, and actions on
 * thousands of mails at once. New mail is delivered to the server first and reaches the page
 * through `refresh`, which the dashboard's bench uses too. Archiving restores the mailbox after
 * each round, while the steps of the last bench build on each other and run once.
 */
import type { Page } from 'playwright-core'
import type { Launched } from '../e2e/desktop.ts'
import { compare, noteFact } from './compare.ts'
import { clickUntil, LIST, longestTask, ROW } from './measure.ts'

export const NEW_MAIL = 50

/** Lets new mail arrive ten times, and looks how much memory that costs. */
export async function benchNewMail({ page, desktop }: Launched, deliverNext: () => void, bare?: Page): Promise<void> {
  const session = await page.context().newCDPSession(page)
  const noteMemory = async (after: string) => {
    // Without collecting garbage first, the figure would include objects that nothing uses any
    // more.
    await session.send('HeapProfiler.collectGarbage')
    const { usedSize } = await session.send('Runtime.getHeapUsage')
    noteFact(
      `Memory of page and main process after ${after}`,
      `${toMegabytes(usedSize)} + ${toMegabytes(await desktop.memory())}`
    )
  }
  await compare({
    what: `Merging ${NEW_MAIL} new mails`,
    unit: 'ms',
    bar: 50,
    rounds: 10,
    async program(round) {
      // Delivery comes before the measured task, so that one refresh has all 50 to merge.
      for (let mail = 0; mail < NEW_MAIL; mail++) deliverNext()
      const task = await longestTask(page, () => refresh(page))
      // Rounds count from 0: round 1 is the second sync and round 9 the tenth. What the eight
      // syncs in between leave behind shows as the difference of the two figures.
      if (round === 1) await noteMemory('the second sync')
      if (round === 9) await noteMemory('the tenth sync')
      return task
    },
    libraries: bare && (() => longestTask(bare, () => bare.evaluate((count) => libraries.put(count), NEW_MAIL)))
  })
}

/** From the click until the list shows it; each time it is taken back. */
export async function benchArchiving(page: Page): Promise<void> {
  const rows = page.locator(ROW)
  const scrollTo = async (row: number) => {
    const height = (await rows.first().boundingBox())?.height ?? 0
    // Each row takes its height and 2 pixels more: with rows of 70 pixels, row 1000 is at 72,000.
    await page.locator(LIST).evaluate((list, top) => list.scrollTo({ top }), row * (height + 2))
    await page.waitForTimeout(500)
  }
  await compare({
    what: 'Archiving about 1,000 conversations shows',
    unit: 'ms',
    rounds: 3,
    async program() {
      // The id is read now because `rows.first()` is looked up anew at each use, and after
      // archiving it would be another conversation.
      const first = `[data-mail-id="${await rows.first().getAttribute('data-mail-id')}"]`
      await rows.first().click({ modifiers: ['Control'] })
      await scrollTo(1000)
      // `nth` counts the rows that are in the document at that moment, so the end of the range is
      // only roughly known.
      await rows.nth(12).click({ modifiers: ['Shift'] })
      // The first row has to be back in the list before the click: the clock stops when it is
      // missing, and that could be so at once if it were merely scrolled away.
      await scrollTo(0)
      const ms = await clickUntil(
        page.getByRole('button', { name: 'Archive (E)' }).first(),
        `${LIST}:not(:has(${first}))`
      )
      // The time is already taken. Waiting for the first row to return lets the next round start
      // from the same list.
      await page.getByRole('button', { name: 'Undo' }).click()
      await page.locator(first).waitFor()
      return ms
    }
  })
}

/** No bar names these: it acts on thousands of mails, and ends with a folder that the server has numbered anew. */
export async function benchManyAtOnce(page: Page, renumber: () => void): Promise<void> {
  const press = (name: string) => page.getByRole('button', { name }).click()
  // One round only, since a second would find the mails already checked, read or archived. A step
  // that fails is noted by `compare`, and the next one still runs.
  const longest = (what: string, program: () => Promise<unknown>) =>
    compare({ what, unit: 'ms', rounds: 1, program: () => longestTask(page, program) })

  await page.getByPlaceholder('Search mail').fill('concert')
  await page
    .locator(ROW)
    .first()
    .click({ modifiers: ['Control'] })
  await longest('Checking all of them', async () => {
    await page.keyboard.press('Control+a')
    await page.waitForTimeout(500)
  })
  await longest('Marking them as read', async () => {
    await press('Mark as Read')
    await page.getByRole('button', { name: 'Mark as Unread' }).waitFor()
  })
  // In one go: the offer to take it back stands for five seconds.
  await longest('Archiving them and taking that back', async () => {
    await press('Archive (E)')
    await press('Undo')
    await page.locator(ROW).first().waitFor()
  })
  await page.getByPlaceholder('Search mail').fill('')
  // The search is emptied before this, so that the refresh shows the whole folder again.
  renumber()
  await longest('A folder that was numbered anew', () => refresh(page))
}

export async function refresh(page: Page): Promise<void> {
  const icon = 'button[aria-label="Refresh"] svg'
  // First the icon has to turn, then stand still. Waiting only for a still icon would end before
  // the sync had begun.
  await clickUntil(page.getByRole('button', { name: 'Refresh' }), `${icon}.animate-spin`)
  await page.evaluate((still) => shown(still), `${icon}:not(.animate-spin)`)
  // Callers measure the longest task around this function, so work in the half second after the
  // icon stops counts as well.
  await page.waitForTimeout(500)
}

/**
 * Megabytes are millions of bytes here: 123,456,789 becomes 123 MB.
 */
const toMegabytes = (bytes: number): string => `${(bytes / 1e6).toFixed(0)} MB`
