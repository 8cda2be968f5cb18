/*
 * Measures how the page responds while its smart labels are rebuilt over many labelled mails. Each
 * round stores the mails under an old label, walks through the rebuild dialogs and stops at a
 * model answer that is held back. Releasing that answer starts the part that counts, and the old
 * label's leaving the sidebar marks its end. One comparison times a star clicked in between, the
 * other the longest task of the page's thread.
 */
import type { Page } from 'playwright-core'
import type { ModelCall } from '../e2e/servers/model.ts'
import { compare } from './compare.ts'
import { longestTask, ROW, startAtInbox } from './measure.ts'
import { storeSummaries } from './store-summaries.ts'
import type { BenchedModel } from './summaries.ts'

const LABELLED = 2000
const OLD_LABEL = { id: 'old', name: 'Outdated', description: 'Mail of before the rebuild.', color: 'red' } as const
const STARRED = '[aria-label="Starred"]'

/** A rebuild holds all mail in one transaction. The star is set at the worst moment: just as that begins. */
export async function benchLabels(page: Page, count: number, model: BenchedModel): Promise<void> {
  const button = (name: string) => page.getByRole('button', { name, exact: true })
  const oldLabel = page.locator('[aria-label="Sidebar"] button', { hasText: OLD_LABEL.name })
  /** Goes as far as the model's answer, and gives what lets that come. */
  const beginRebuild = async () => {
    // Each round needs this anew, since the rebuild before it removed the old label. The mails are
    // stored before the page restarts, so that it starts with them.
    await storeSummaries(page, LABELLED, OLD_LABEL)
    await startAtInbox(page, count)
    // Without this wait, `rebuilt` could find the label absent before the rebuild has even begun.
    await oldLabel.waitFor()
    const released = Promise.withResolvers<void>()
    // The model's answer hangs on this promise until the caller invokes the returned function.
    model.discover = (call) => released.promise.then(() => oneLabel(call))
    await button('Configure smart labels').press('Enter')
    await button('Rebuild labels').press('Enter')
    // The confirming button has the same name as the one before, so it is looked up within the
    // alert dialog.
    await page.getByRole('alertdialog').getByRole('button', { name: 'Rebuild labels' }).press('Enter')
    await page.keyboard.press('Escape')
    await page.getByRole('dialog').waitFor({ state: 'detached' })
    return released.resolve
  }
  const rebuilt = () => oldLabel.waitFor({ state: 'detached' })

  await compare({
    what: `A star shows while the labels of ${LABELLED} mails are rebuilt`,
    unit: 'ms',
    bar: 1000,
    rounds: 3,
    async program() {
      const release = await beginRebuild()
      // Found by the mail's id rather than by its place, so that it stays the same mail if the
      // list is drawn again.
      const line = `[data-index]:has([data-mail-id="${await page.locator(ROW).nth(3).getAttribute('data-mail-id')}"])`
      await page.locator(line).hover()
      const isStarred = (await page.locator(`${line} ${STARRED}`).count()) > 0
      // The handle comes back once the page is prepared, before the answer is released. Its `took`
      // is filled in later. A starred mail waits for the star to go, another for it to come.
      const star = await page
        .locator(line)
        .getByTitle(/^(Uns|S)tar/)
        .evaluateHandle(clickAtSwap, isStarred ? `${line}:not(:has(${STARRED}))` : `${line} ${STARRED}`)
      release()
      await rebuilt()
      return star.evaluate(({ took }) => took ?? Promise.reject(new Error('No label was written.')))
    }
  })
  await compare({
    what: 'Longest task while they are rebuilt',
    unit: 'ms',
    bar: 50,
    rounds: 1,
    async program() {
      const release = await beginRebuild()
      // Tracing runs before the release and for a second after the label has gone, so work that
      // follows the swap counts too.
      return longestTask(page, async () => {
        release()
        await rebuilt()
        await page.waitForTimeout(1000)
      })
    }
  })
}

function oneLabel({ user }: ModelCall): string {
  // Puts all mails under the one label by their numbers from 1: three mails give [1, 2, 3].
  const messages = JSON.parse(user).emails.map((_: unknown, index: number) => index + 1)
  return JSON.stringify({ labels: [{ name: 'Meetings', description: 'Dates and minutes.', messages }] })
}

/** Runs in the page: clicks once the first new label is written, and times what that shows. */
function clickAtSwap(target: HTMLElement, until: string): { took?: Promise<number> } {
  // Playwright sends this function to the page as text, so it can use only its arguments and the
  // page's globals.
  const click: { took?: Promise<number> } = {}
  const { put } = IDBObjectStore.prototype
  // A plain function, since `this` has to be the store that is written to.
  IDBObjectStore.prototype.put = function (...record) {
    if (this.name === 'labels') {
      // Put back at once, so that only the first write of a label sets off a click.
      IDBObjectStore.prototype.put = put
      const start = performance.now()
      // The click waits for a later task, while the clock already runs: time spent queueing behind
      // the rebuild belongs to the result.
      setTimeout(() => target.click())
      click.took = shown(until).then((time) => time - start)
    }
    return put.apply(this, record)
  }
  return click
}
