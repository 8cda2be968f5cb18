import type { Page } from 'playwright-core'
import { compare } from './compare.ts'
import { clickUntil, LIST, longestTask, ROW } from './measure.ts'

/** Start, search, marks, views and scrolling. */
export async function benchList(page: Page, bare: Page): Promise<void> {
  const search = page.getByPlaceholder('Search mail')
  const toggle = (button: RegExp, selector: string) => async () => {
    const line = `[data-index]:has([data-mail-id="${await page.locator(ROW).nth(3).getAttribute('data-mail-id')}"])`
    await page.locator(line).hover()
    const on = await page.locator(`${line} ${selector}`).count()
    return clickUntil(
      page.locator(line).getByTitle(button),
      on ? `${line}:not(:has(${selector}))` : `${line} ${selector}`
    )
  }
  const openView = (name: string, folder: string) =>
    clickUntil(page.getByRole('button', { name }).first(), `[data-mail-id*=":${folder}:"]`)

  await compare({
    what: 'First list after the page’s start',
    unit: 'ms',
    bar: 1000,
    async program() {
      await page.reload({ waitUntil: 'commit' })
      return page.evaluate((row) => shown(row), ROW)
    },
    libraries: () => bare.evaluate(() => libraries.newest())
  })
  await compare({
    what: 'Longest task while all of the inbox is read',
    unit: 'ms',
    bar: 50,
    async program() {
      await page.reload()
      await page.locator(ROW).first().waitFor()
      return longestTask(page, () => page.waitForTimeout(5000))
    }
  })
  await compare({
    what: 'Typing in the search, from the first key on',
    unit: 'ms',
    bar: 50,
    rounds: 3,
    async program() {
      await page.reload()
      await page.waitForTimeout(5000)
      return longestTask(page, () => search.pressSequentially('concert 14', { delay: 60 }))
    },
    libraries: () => longestTask(bare, () => bare.evaluate(() => libraries.search('concert 14')))
  })
  await search.press('Escape')
  await page.waitForTimeout(1000)

  await compare({
    what: 'A star shows',
    unit: 'ms',
    bar: 50,
    program: toggle(/^(Uns|S)tar/, '[aria-label="Starred"]'),
    libraries: () => bare.evaluate(() => libraries.put(1))
  })
  await compare({
    what: 'A read mark shows',
    unit: 'ms',
    bar: 50,
    program: toggle(/^Mark as/, '[data-unread="true"]'),
    libraries: () => bare.evaluate(() => libraries.put(1))
  })
  await page.getByRole('button', { name: /^Show sidebar/ }).click()
  await compare({
    what: 'Another view shows its rows',
    unit: 'ms',
    bar: 100,
    program: (round) => (round % 2 === 0 ? openView('Sent', 'Sent') : openView('Inbox', 'INBOX')),
    libraries: () => bare.evaluate(() => libraries.newest())
  })
  await page.getByRole('button', { name: 'Inbox' }).first().click()

  await bare.evaluate(() => libraries.showList())
  for (const [how, scroll] of Object.entries(SCROLLS)) {
    await compare({
      what: `Scrolling by ${how}`,
      unit: 'ms',
      bar: 50,
      program: () => longestTask(page, () => scroll(page, LIST)),
      libraries: () => longestTask(bare, () => scroll(bare, '#list'))
    })
  }
}

const SCROLLS: Readonly<Record<string, (page: Page, list: string) => Promise<unknown>>> = {
  async wheel(page, list) {
    await page.locator(list).hover()
    for (let step = 0; step < 40; step++) {
      await page.mouse.wheel(0, 700)
      await page.waitForTimeout(16)
    }
  },
  'a dragged scrollbar': (page, list) =>
    page.locator(list).evaluate(async (area) => {
      for (let step = 1; step <= 20; step++) {
        area.scrollTop = (area.scrollHeight * ((step * 7) % 20)) / 20
        await new Promise((resolve) => setTimeout(resolve, 50))
      }
      area.scrollTop = 0
    })
}
