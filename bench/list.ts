/*
 * Measures the mail list from its first rows to marks, changes of view, search and scrolling. Most
 * steps hand `compare` a program and, where there is an equivalent, the same work on the page of
 * bare libraries. The steps share one page and build on the state that the previous ones leave, so
 * their order matters.
 */
import type { Page } from 'playwright-core'
import { compare } from './compare.ts'
import { clickUntil, LIST, longestTask, ROW, wholeList } from './measure.ts'

export interface BenchedMailbox {
  readonly page: Page
  readonly count: number
  /** Within so many milliseconds a click shows its effect. */
  readonly clickBar: number
  /** The libraries alone with as many rows. */
  readonly bare?: Page
}

/** Start, marks and views. */
export async function benchList({ page, count, clickBar, bare }: BenchedMailbox): Promise<void> {
  // Stays undefined without a page of bare libraries, and the comparisons then get no counterpart.
  const newest = bare && (() => bare.evaluate(() => libraries.newest()))
  const putOne = bare && (() => bare.evaluate(() => libraries.put(1)))
  // Makes a program that flips one mark on the fourth row. It looks at the present state first: a
  // starred mail waits for a line without the star, another for a line with it. Repeated rounds
  // therefore switch back and forth.
  const toggle = (button: RegExp, selector: string) => async () => {
    const line = `[data-index]:has([data-mail-id="${await page.locator(ROW).nth(3).getAttribute('data-mail-id')}"])`
    // The pointer rests on the line for half a second before the click, so the hover's own work is
    // over when the clock starts.
    await page.locator(line).hover()
    await page.waitForTimeout(500)
    const on = await page.locator(`${line} ${selector}`).count()
    return clickUntil(
      page.locator(line).getByTitle(button),
      on ? `${line}:not(:has(${selector}))` : `${line} ${selector}`
    )
  }
  const openView = async (name: string, folder: string) => {
    await page.waitForTimeout(1000)
    // A mail's id contains its folder between colons, so a row of the new view can't be confused
    // with one of the old.
    return clickUntil(page.getByRole('button', { name }).first(), `[data-mail-id*=":${folder}:"]`)
  }

  await compare({
    what: 'First list after the page’s start',
    unit: 'ms',
    bar: 500,
    async program() {
      // Returns as soon as the navigation is committed, so that the wait for a row begins while
      // the page still loads. The page's clock starts at the navigation, which makes its reading
      // the whole starting time.
      await page.reload({ waitUntil: 'commit' })
      return page.evaluate((row) => shown(row), ROW)
    },
    libraries: newest
  })
  await compare({
    what: 'All of the inbox is read',
    unit: 's',
    rounds: 1,
    // No reload here: the time counts from the page's latest start, in the comparison above.
    program: async () => (await wholeList(page, count)) / 1000
  })
  await compare({
    what: 'Longest task while all of the inbox is read',
    unit: 'ms',
    bar: 50,
    rounds: 3,
    async program() {
      await page.reload()
      await page.locator(ROW).first().waitFor()
      // The extra second catches work that goes on after the list has its full length.
      return longestTask(page, () => wholeList(page, count).then(() => page.waitForTimeout(1000)))
    }
  })

  const click = { unit: 'ms', bar: clickBar } as const
  await compare({
    ...click,
    what: 'A star shows',
    program: toggle(/^(Uns|S)tar/, '[aria-label="Starred"]'),
    libraries: putOne
  })
  await compare({
    ...click,
    what: 'A read mark shows',
    program: toggle(/^Mark as/, '[data-unread="true"]'),
    libraries: putOne
  })
  await compare({
    ...click,
    what: 'Another view shows its rows',
    // Only the second change is timed. The first leaves the target view, so that there is
    // something to change.
    program: () => openView('Inbox', 'INBOX').then(() => openView('Sent', 'Sent')),
    libraries: newest
  })
  await compare({
    ...click,
    what: 'The inbox shows its rows again',
    program: () => openView('Sent', 'Sent').then(() => openView('Inbox', 'INBOX')),
    libraries: newest
  })
  // Hands the page on with the inbox at its full length again.
  await wholeList(page, count)
}

export async function benchSearchAndScrolling(page: Page, count: number, bare: Page): Promise<void> {
  const search = page.getByPlaceholder('Search mail')
  await compare({
    what: 'Typing in the search, from the first key on',
    unit: 'ms',
    bar: 50,
    rounds: 3,
    async program() {
      // A fresh page in each round, so that whatever the first key sets off is measured every
      // time.
      await page.reload()
      await wholeList(page, count)
      await page.waitForTimeout(1000)
      return longestTask(page, () => search.pressSequentially('concert 14', { delay: 60 }))
    },
    libraries: () => longestTask(bare, () => bare.evaluate(() => libraries.search('concert 14')))
  })
  await search.press('Escape')
  await page.waitForTimeout(1000)

  // The bare page has no rows to scroll until this is called.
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

/**
 * The keys complete the printed sentence, and each function scrolls either page, given the
 * selector of its list.
 */
const SCROLLS: Readonly<Record<string, (page: Page, list: string) => Promise<unknown>>> = {
  async wheel(page, list) {
    await page.locator(list).hover()
    // 40 steps of 700 pixels make 28,000 pixels, with about one frame at 60 Hz between them.
    for (let step = 0; step < 40; step++) {
      await page.mouse.wheel(0, 700)
      await page.waitForTimeout(16)
    }
  },
  'a dragged scrollbar': (page, list) =>
    page.locator(list).evaluate(async (area) => {
      for (let step = 1; step <= 20; step++) {
        // Jumps by seven twentieths and wraps around: 7, 14, 1, 8 and so on. As 7 and 20 share no
        // divisor, the 20 steps reach each twentieth once, far from the rows just drawn.
        area.scrollTop = (area.scrollHeight * ((step * 7) % 20)) / 20
        await new Promise((resolve) => setTimeout(resolve, 50))
      }
      area.scrollTop = 0
    })
}
