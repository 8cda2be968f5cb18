import type { Locator, Page } from 'playwright-core'

export const LIST = '[data-mail-list-scroll]'
export const ROW = '[data-testid="mail-row"]'

declare global {
  /** The page's time, in milliseconds since it was opened, at which something that fits the selector is there. */
  var shown: (selector: string) => Promise<number>
}

/** Lets a page tell when something shows. It applies from the next navigation on. */
export async function installShown(page: Page): Promise<void> {
  await page.addInitScript(() => {
    globalThis.shown = (selector) =>
      new Promise((resolve, reject) => {
        setTimeout(() => reject(new Error(`Waited too long for ${selector}`)), 30_000)
        const look = () => {
          if (!document.querySelector(selector)) return
          observer.disconnect()
          resolve(performance.now())
        }
        const observer = new MutationObserver(look)
        observer.observe(document, { subtree: true, childList: true, attributes: true })
        look()
      })
  })
}

/** Clicks one thing and answers how many milliseconds later another is there. */
export function clickUntil(target: Locator, until: string): Promise<number> {
  return target.evaluate(async (element: HTMLElement, until) => {
    const start = performance.now()
    element.click()
    return (await shown(until)) - start
  }, until)
}

interface TraceEvent {
  readonly name: string
  readonly pid: number
  readonly tid: number
  /** Microseconds that the thread itself has worked. */
  readonly tdur?: number
  readonly args?: { readonly name?: string }
}

/**
 * The longest time for which the page's thread did nothing else, in milliseconds of its own work: what other
 * programs take of the processor meanwhile doesn't count.
 */
export async function longestTask(page: Page, action: () => Promise<unknown>): Promise<number> {
  const browser = page.context().browser()
  if (!browser) throw new Error('The page has no browser.')
  await browser.startTracing(page, { categories: ['toplevel', '__metadata'] })
  await action().catch(async (error: unknown) => {
    await browser.stopTracing()
    throw error
  })
  const { traceEvents } = JSON.parse(String(await browser.stopTracing())) as { readonly traceEvents: TraceEvent[] }
  const isMain = ({ name, args }: TraceEvent) => name === 'thread_name' && args?.name === 'CrRendererMain'
  const threads = new Set(traceEvents.filter(isMain).map(({ pid, tid }) => `${pid} ${tid}`))
  const tasks = traceEvents.filter(({ name, pid, tid }) => name.endsWith('RunTask') && threads.has(`${pid} ${tid}`))
  return tasks.reduce((longest, { tdur = 0 }) => Math.max(longest, tdur), 0) / 1000
}

/** The same for the thread that this runs in. */
export async function longestPause(action: () => Promise<unknown>): Promise<number> {
  const worked = () => {
    const { user, system } = process.threadCpuUsage()
    return (user + system) / 1000
  }
  let last = worked()
  let longest = 0
  const look = () => {
    const now = worked()
    longest = Math.max(longest, now - last)
    last = now
  }
  const timer = setInterval(look, 1)
  await action().finally(() => clearInterval(timer))
  look()
  return longest
}

/** The page's time at which the list of a mailbox of so many mails has its whole length. */
export async function wholeList(page: Page, count: number): Promise<number> {
  // Three of four mails have a row, of 50 pixels at least.
  const isLong = ([list, height]: readonly [string, number]) =>
    (document.querySelector(list)?.scrollHeight ?? 0) > height && performance.now()
  return Number(await (await page.waitForFunction(isLong, [LIST, count * 30] as const, { polling: 50 })).jsonValue())
}

/** Starts the page anew, and waits until it shows the sidebar and has read all of the inbox. */
export async function startAtInbox(page: Page, count: number): Promise<void> {
  await page.reload()
  await wholeList(page, count)
  const showSidebar = page.getByRole('button', { name: /^Show sidebar/ })
  if (await showSidebar.isVisible()) await showSidebar.click()
}
