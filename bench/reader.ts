/*
 * Measures how fast the reader shows mails of different sizes and how typing feels in a reply to
 * the largest. The same HTML goes through the bare libraries where a comparison makes sense. The
 * reply belongs to whichever mail was opened last, so the long mail has to stay the last one
 * before it.
 */
import type { Page } from 'playwright-core'
import { compare } from './compare.ts'
import { imagesHtml, longHtml, SPECIAL_SUBJECTS, usualHtml } from './mail.ts'
import { clickUntil, longestTask, ROW } from './measure.ts'

export async function benchReader(page: Page, bare: Page): Promise<void> {
  const { usual, images, long, short, endless } = SPECIAL_SUBJECTS
  const rowOf = (subject: string) => page.locator(ROW).filter({ hasText: subject }).first()
  /** From one open mail to the next, as one reads. */
  const open = async (subject: string) => {
    // Another mail is opened first, so that the click has something to change even in repeated
    // rounds: the short conversation before the usual mail, the usual mail before the others.
    await rowOf(subject === usual ? short : usual).click()
    await page.waitForTimeout(500)
    const row = rowOf(subject)
    // Waits for a frame of this very mail, so that the one shown before can't end the measurement.
    const message = `[aria-label="Reader"] [data-mail-id="${await row.getAttribute('data-mail-id')}"]`
    // Until it has been measured, a mail's frame has this height.
    return clickUntil(row, `${message} iframe:not([style*="height: 120px"])`)
  }
  const showAlone = (html: string) => bare.evaluate((html) => libraries.showMail(html), html)
  await compare({
    what: 'A click shows a usual mail',
    unit: 'ms',
    bar: 100,
    program: () => open(usual),
    libraries: () => showAlone(usualHtml())
  })
  await compare({ what: 'A click shows a conversation of 5', unit: 'ms', bar: 100, program: () => open(short) })
  await compare({ what: 'A click shows a conversation of 100', unit: 'ms', bar: 100, program: () => open(endless) })
  await compare({
    what: 'Longest task for 2 MiB of inline images',
    unit: 'ms',
    bar: 300,
    // The trace covers all of `open`, so showing the usual mail first counts as well; only the
    // longest single task matters.
    program: () => longestTask(page, () => open(images)),
    libraries: () => longestTask(bare, () => showAlone(imagesHtml()))
  })
  await compare({
    what: 'Longest task for a long mail of 1 MB',
    unit: 'ms',
    timesLibraries: 1.25,
    program: () => longestTask(page, () => open(long)),
    libraries: () => longestTask(bare, () => showAlone(longHtml()))
  })

  // Answers the long mail that the comparison above left open, which puts its 1 MB into the quote.
  await page.keyboard.press('r')
  await page.getByRole('textbox', { name: 'Message body' }).waitFor()
  await page.waitForTimeout(1000)
  await bare.evaluate(() => libraries.edit())
  // One program for both pages: keys go to whatever has the focus, 60 ms apart, and the longest
  // task in that time is the result.
  const type = (where: Page) => () => longestTask(where, () => where.keyboard.type('Thank you for it.', { delay: 60 }))
  await compare({
    what: 'Typing above a quote of 1 MB',
    unit: 'ms',
    bar: 16,
    program: type(page),
    libraries: type(bare)
  })
  await page.getByRole('button', { name: 'Discard draft' }).click()
  await page.keyboard.press('Escape')
  // The stored copy of so long a draft goes a moment later, and the next bench starts the page anew.
  await page.waitForTimeout(1000)
}
